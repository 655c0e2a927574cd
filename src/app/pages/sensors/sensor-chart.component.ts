import { Component, DestroyRef, ElementRef, afterRenderEffect, computed, inject, input, linkedSignal, resource, viewChild } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import type { OpenPanel } from '#core/accounts/session.service';
import { LoggerService } from '#core/screen/logger.service';
import { ThemeService } from '#core/screen/theme.service';
import { quantity } from '#core/texts/quantity';
import { shownTime } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { LoadFailedComponent } from '#ui/states/load-failed.component';
import { LineChart, type Series } from './line-chart.ts';
import type { ChartInterval, TimeUnit } from './chart-intervals.ts';
import type { Sensor, SensorKind } from './sensor-kinds.ts';
import { Sensors } from './sensors.service.ts';

const WEEKDAYS: readonly TextKey[] = ['SUN', 'MON', 'TUE', 'WED', 'THU', 'FRI', 'SAT'];
const TIMES: Record<Exclude<TimeUnit, 'week'>, string> = { hour: 'HH:mm', day: 'HH:00', month: 'MM/dd' };

/** The size of small texts, in `rem`: it grows with the text size that the user has set. */
const SMALL = 0.875;

/** The chart of one kind of sensor. It reads only while it is the one on the screen. */
@Component({
  selector: 'app-sensor-chart',
  templateUrl: './sensor-chart.component.html',
  styleUrl: './sensor-chart.component.css',
  imports: [IonSpinner, LoadFailedComponent, TranslatePipe],
})
export class SensorChartComponent {
  private readonly logger = inject(LoggerService);
  private readonly service = inject(Sensors);
  private readonly theme = inject(ThemeService);
  private readonly tp = inject(TranslatePipe);
  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');

  readonly panel = input.required<OpenPanel>();
  readonly kind = input.required<SensorKind>();
  readonly sensor = input.required<Sensor | undefined>();
  readonly interval = input.required<ChartInterval>();
  readonly isShown = input.required<boolean>();

  /** A newer choice ends a reading for an older one. */
  protected readonly reading = resource({
    params: () => {
      const sensor = this.sensor();
      return this.isShown() && sensor ? { panel: this.panel(), kind: this.kind(), sensor, interval: this.interval() } : undefined;
    },
    loader: async ({ params: { panel, kind, sensor, interval }, abortSignal }) => {
      const time = new Date();
      try {
        const points = await this.service.series(panel, kind, sensor, interval);
        if (!points && !abortSignal.aborted) this.logger.showToast(`${this.tp.transform('NO_DATA')}!`, 1000, 'top');
        return { sensor: sensor.id, interval, points: points ?? [], time };
      } catch (error) {
        void this.logger.handlePanelError(panel, error);
        throw error;
      }
    },
  });

  private readonly latest = linkedSignal<ReturnType<typeof this.reading.value>, ReturnType<typeof this.reading.value>>({
    source: () => (this.reading.hasValue() ? this.reading.value() : undefined),
    computation: (fresh, previous) => fresh ?? previous?.value,
  });

  protected readonly hasFailed = computed(() => this.reading.status() === 'error');
  /** Never shows another sensor's line. The line of another span of time stays only until the new one is there. */
  protected readonly drawn = computed(() => {
    const latest = this.latest();
    const isCurrent = latest?.interval === this.interval();
    return latest && latest.sensor === this.sensor()?.id && (isCurrent || !this.hasFailed()) ? { ...latest, isCurrent } : undefined;
  });
  protected readonly isWaiting = computed(() => this.reading.isLoading() && !this.drawn()?.isCurrent);
  protected readonly isEmpty = computed(() => this.drawn()?.points.length === 0);

  /** What screen readers say of the line. */
  protected readonly summary = computed(() => {
    const values = this.drawn()?.points.map(({ value }) => value);
    const title = [this.tp.transform(this.kind().name), this.sensor()?.name].filter(Boolean).join(', ');
    if (!values?.length) return title;
    return `${title}: ${this.valueText(values.at(-1)!)} (${this.valueText(Math.min(...values))} – ${this.valueText(Math.max(...values))})`;
  });

  constructor() {
    let chart: LineChart | undefined;
    afterRenderEffect(() => {
      chart ??= new LineChart(this.canvas().nativeElement);
      this.draw(chart);
    });
    inject(DestroyRef).onDestroy(() => chart?.destroy());
  }

  private draw(chart: LineChart): void {
    const { label, least } = this.kind();
    const { points = [], interval = this.interval() } = this.drawn() ?? {};
    const series: Series = { points, unit: interval.unit, least };
    this.theme.darkTheme(); // the colours follow it
    const style = getComputedStyle(document.body);
    chart.show(series, {
      color: style.getPropertyValue(`--app-chart-${label}`),
      text: style.color,
      grid: style.getPropertyValue('--app-line'),
      font: style.fontFamily,
      size: SMALL * parseFloat(getComputedStyle(document.documentElement).fontSize),
      valueText: value => this.valueText(value),
      timeText: time => (interval.unit === 'week' ? this.tp.transform(WEEKDAYS[time.getDay()]!) : shownTime(time, TIMES[interval.unit])),
    });
  }

  private valueText(value: number): string {
    return quantity(value, this.kind().unit);
  }
}
