import { Chart, Filler, LineController, LineElement, LinearScale, PointElement, Tooltip, type ChartDataset, type ChartOptions } from 'chart.js';
import { shownTime } from '#core/texts/shown-time';
import type { TimeUnit } from './chart-intervals.ts';
import type { Point } from './sensors.service.ts';
import { timeMarks, type TimeMark } from './time-marks.ts';

Chart.register(Filler, LineController, LineElement, LinearScale, PointElement, Tooltip);

export interface Series {
  points: readonly Point[];
  unit: TimeUnit;
  /** The lowest value that there can be. */
  least?: number | undefined;
}

export interface Look {
  /** The line's colour. */
  color: string;
  text: string;
  grid: string;
  font: string;
  /** Size of the texts, in pixels. */
  size: number;
  valueText: (value: number) => string;
  timeText: (time: Date) => string;
}

/** Eight texts below the chart are enough, also where there is room for more. */
const MOST_MARKS = 8;

/** A chart with one line. Each `show` draws it anew in the same canvas. */
export class LineChart {
  private readonly canvas: HTMLCanvasElement;
  private chart?: Chart<'line', { x: number; y: number }[]>;
  private marks: TimeMark[] = [];

  constructor(canvas: HTMLCanvasElement) {
    this.canvas = canvas;
  }

  show({ points, unit, least }: Series, look: Look): void {
    const values = points.map(({ value }) => value);
    const times = points.map(({ time }) => time);
    const ticks = { color: look.text, font: { family: look.font, size: look.size } };
    const width = (text: string) => text.length * look.size * 0.6 + 10;
    const datasets: ChartDataset<'line', { x: number; y: number }[]>[] = [
      {
        data: values.map((y, x) => ({ x, y })),
        borderColor: look.color,
        backgroundColor: `${look.color}55`,
        fill: true,
        borderWidth: 2,
        pointRadius: 0,
        pointHoverRadius: 5,
        pointHoverBackgroundColor: look.color,
      },
    ];
    const options: ChartOptions<'line'> = {
      animation: false,
      responsive: true,
      maintainAspectRatio: false,
      interaction: { mode: 'nearest', axis: 'x', intersect: false },
      scales: {
        x: {
          type: 'linear',
          min: 0,
          max: Math.max(points.length - 1, 1),
          grid: { color: look.grid },
          border: { color: look.grid },
          afterBuildTicks: scale => {
            const room = times[0] ? Math.floor(scale.width / width(look.timeText(times[0]))) : 0;
            this.marks = timeMarks(times, unit, Math.min(room, MOST_MARKS));
            scale.ticks = this.marks.map(({ position }) => ({ value: position }));
          },
          ticks: { ...ticks, autoSkip: false, maxRotation: 0, callback: (_, index) => look.timeText(this.marks[index]!.time) },
        },
        y: {
          beginAtZero: false,
          // Without values the library's own limits hold.
          ...(values.length && { suggestedMin: least ?? Math.min(...values) - 1, suggestedMax: Math.max(...values) + 1 }),
          grid: { color: look.grid },
          border: { display: false },
          ticks: { ...ticks, maxTicksLimit: 8, callback: value => (points.length ? look.valueText(Number(value)) : '') },
        },
      },
      plugins: {
        tooltip: {
          displayColors: false,
          padding: 12,
          titleFont: { family: look.font, size: look.size, weight: 'normal' },
          bodyFont: { family: look.font, size: look.size * 1.3, weight: 'bold' },
          callbacks: {
            title: ([item]) => (item ? shownTime(times[item.dataIndex]!, 'HH:mm · dd.MM.yyyy') : ''),
            label: ({ dataIndex }) => look.valueText(values[dataIndex]!),
          },
        },
      },
    };
    this.chart ??= new Chart(this.canvas, { type: 'line', data: { datasets }, options });
    this.chart.data = { datasets };
    this.chart.options = options;
    this.chart.update('none');
  }

  destroy(): void {
    this.chart?.destroy();
  }
}
