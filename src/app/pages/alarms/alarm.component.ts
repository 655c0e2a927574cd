import { Component, computed, inject, input, type OnChanges } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { load } from '#core/reading/load';
import { tycoTime, shownTime } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { NO_IMAGE } from '#ui/pictures/device-pictures';
import { PanelWarningComponent } from '#ui/states/panel-warning.component';
import { AlarmVideos } from '#panel/events/alarm-videos';
import { placeOf, type TycoAlarm } from '#panel/events/tyco-alarms';
import { Alarms, type Filmed } from './alarms.service.ts';

/** One alarm, and what its camera saw. */
@Component({
  selector: 'app-alarm',
  templateUrl: './alarm.component.html',
  styleUrl: './alarm.component.css',
  imports: [IonCard, IonIcon, IonSpinner, PanelWarningComponent, TranslatePipe],
})
export class AlarmComponent implements OnChanges {
  private readonly service = inject(Alarms);
  private readonly videos = inject(AlarmVideos);
  protected readonly tp = inject(TranslatePipe);

  readonly alarm = input.required<TycoAlarm>();

  protected readonly filmed = load(
    () => this.service.filmed(this.alarm()),
    { renews: () => false }, // it is read with the list of alarms, see ngOnChanges
  );
  protected readonly work = oneAtATime<'play'>();
  protected readonly noImage = NO_IMAGE;

  protected readonly lines = computed(() => {
    const { datetime } = this.alarm();
    return [placeOf(this.alarm(), this.tp), datetime ? shownTime(tycoTime(datetime), 'yyyy MM dd · HH:mm:ss') : ''];
  });

  /** Runs also when the alarms were read anew: the server may have got the clip meanwhile. */
  ngOnChanges(): void {
    void this.filmed.run();
  }

  protected async play({ videos }: Filmed): Promise<void> {
    await this.work.run('play', () => this.videos.openAlarm(this.alarm(), videos));
  }
}
