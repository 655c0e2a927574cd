import { Component, computed, inject, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { LoggerService } from '#core/screen/logger.service';
import { Modals } from '#core/screen/modals';
import { shownTime } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { DottedPipe } from '#ui/states/dotted.pipe';
import { AlarmVideos } from './alarm-videos.ts';
import type { EventPhoto, PanelEvent } from './panel-event.ts';

/** An event in a list, with what cameras saw of it. Plain elements: a log holds hundreds of them. */
@Component({
  selector: 'app-event-row',
  template: `
    <span class="row-icon" [style.color]="'var(--ion-color-' + event().icon.color + ')'"><i [style.mask-image]="picture()"></i></span>
    <div>
      <h3>{{ event().text || ('EVENT' | tp) | dotted }}</h3>
      <p>{{ time() | dotted }}</p>
    </div>
    @if (event().photos; as photos) {
      <button type="button" class="icon-button" [attr.aria-label]="'IMAGE' | tp" (click)="$event.stopPropagation(); viewImages(photos)">
        <ion-icon name="eye" aria-hidden="true" />
      </button>
    }
    @if (event().video) {
      <button type="button" class="icon-button video" [attr.aria-label]="'CAMERA' | tp" (click)="$event.stopPropagation(); viewVideos()">
        @if (work.running()) {
          <ion-spinner name="crescent" aria-hidden="true" />
        } @else {
          <ion-icon name="videocam" aria-hidden="true" />
        }
      </button>
    }
    <ng-content />
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      width: 100%;
      min-height: 56px;
    }
    div {
      flex: 1;
      min-width: 0;
      padding-block: 10px;
      line-height: 1.35;
    }
    h3 {
      margin: 0;
      font-size: var(--app-text-body);
      font-weight: 500;
      line-height: inherit;
      overflow-wrap: anywhere;
    }
    p {
      margin: 2px 0 0;
      font-size: var(--app-text-small);
      color: var(--ion-color-medium);
      font-variant-numeric: tabular-nums;
    }
    /* A masked <i>, because an ion-icon shows later than the rest of the row. */
    i {
      width: 1em;
      height: 1em;
      background: currentColor;
    }
    .video {
      color: var(--ion-color-danger);
    }
  `,
  imports: [DottedPipe, IonIcon, IonSpinner, TranslatePipe],
})
export class EventRowComponent {
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(Modals);
  private readonly tp = inject(TranslatePipe);
  private readonly videos = inject(AlarmVideos);

  readonly event = input.required<PanelEvent>();

  protected readonly work = oneAtATime<'videos'>();
  protected readonly picture = computed(() => `url(svg/${this.event().icon.name}.svg)`);
  protected readonly time = computed(() => shownTime(this.event().created));

  protected viewVideos(): Promise<void> {
    return this.work.run('videos', () => this.videos.open(this.event()));
  }

  protected async viewImages(pictures: readonly EventPhoto[]): Promise<void> {
    if (!pictures.length) return this.logger.say('PIC_UPLOAD_WAIT', 2500);
    const { PictureViewPage } = await import('#ui/pictures/picture-view.page');
    await this.modals.open(PictureViewPage, { pictures, title: this.tp.transform('ALARM') }, { cssClass: 'picture-view-modal' });
  }
}
