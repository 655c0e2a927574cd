import { Component, computed, inject, signal, type OnInit } from '@angular/core';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { outsideAddress } from '#platform/local-clouds';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { Freshness } from '#core/reading/freshness';
import { LoggerService } from '#core/screen/logger.service';
import { Modals } from '#core/screen/modals';
import { shownTime } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import { PageFrameComponent } from '#ui/frames/page-frame.component';
import { DottedPipe } from '#ui/states/dotted.pipe';
import { EndOfListDirective } from '#ui/states/end-of-list.directive';
import { LoadFailedComponent } from '#ui/states/load-failed.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { CurrentPanel } from '#panel/current-panel';
import { LostPanelComponent } from '#panel/lost-panel.component';
import { CrowPictures, type Camera, type Picture } from './crow-pictures.ts';

const ALL = -1;
/** Pixels that a finger moves to the side to come to the next camera. */
const SWIPE = 60;

/** The pictures that the cameras of a Crow panel took. */
@Component({
  selector: 'app-crow-cameras',
  templateUrl: './crow-cameras.component.html',
  styleUrl: './cameras.css',
  providers: [CrowPictures],
  imports: [
    BusyButtonComponent,
    DottedPipe,
    EndOfListDirective,
    IonFooter,
    IonIcon,
    IonSegment,
    IonSegmentButton,
    IonSpinner,
    LoadFailedComponent,
    LoadedDirective,
    LostPanelComponent,
    PageFrameComponent,
    TranslatePipe,
  ],
})
export class CrowCamerasComponent implements OnInit {
  private readonly current = inject(CurrentPanel);
  private readonly freshness = inject(Freshness);
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(Modals);
  protected readonly service = inject(CrowPictures);
  private readonly tp = inject(TranslatePipe);

  protected readonly chosen = signal(ALL);
  protected readonly isList = signal(false);
  protected readonly work = oneAtATime<'take'>();
  /** The camera that is taking a picture. People may choose another one meanwhile. */
  protected readonly asked = signal<Camera | undefined>(undefined);

  private readonly all: Camera = { id: ALL, name: this.tp.transform('ALL_CAMERAS') };
  protected readonly choices = computed<readonly Camera[] | undefined>(() => {
    const state = this.service.cameras.state();
    return state.status === 'ready' ? [this.all, ...state.value] : undefined;
  });
  /** The chosen one, or all when it has been taken out of the panel. */
  protected readonly camera = computed(() => this.choices()?.find(({ id }) => id === this.chosen()) ?? this.all);
  protected readonly isOne = computed(() => this.camera() !== this.all);

  protected readonly addressOf = outsideAddress;
  protected readonly reload = () => this.service.reload();

  ngOnInit(): void {
    void this.reload();
  }

  protected shownOf(pictures: readonly Picture[]): readonly Picture[] {
    return this.isOne() ? pictures.filter(({ zone }) => String(zone) === String(this.camera().id)) : pictures;
  }

  protected isAlarm({ type }: Picture): boolean {
    return String(type) !== '0';
  }

  protected timeOf({ created }: Picture): string {
    return shownTime(new Date(created));
  }

  private pressed?: PointerEvent;
  private hasSwiped = false;

  protected press(event: PointerEvent): void {
    this.pressed = event;
  }

  /** A swipe to the side chooses the next camera. */
  protected lift(event: PointerEvent): void {
    const [across, down] = [event.clientX - (this.pressed?.clientX ?? event.clientX), event.clientY - (this.pressed?.clientY ?? event.clientY)];
    if (Math.abs(across) < SWIPE || Math.abs(across) < 2 * Math.abs(down)) return;
    const choices = this.choices();
    const next = choices?.[choices.indexOf(this.camera()) - Math.sign(across)];
    if (next) this.chosen.set(next.id);
    // With a mouse, the end of a swipe is also a click on the picture below it.
    this.hasSwiped = true;
    setTimeout(() => (this.hasSwiped = false));
  }

  protected async open(pictures: readonly Picture[], pictureIndex: number): Promise<void> {
    if (this.hasSwiped) return;
    const panel = await this.current.read();
    if (panel.type !== 'crow') return;
    const { PictureViewPage } = await import('#ui/pictures/picture-view.page');
    const inputs = { pictures, pictureIndex, token: panel.crow.token, mac: panel.id };
    if ((await this.modals.open(PictureViewPage, inputs, { cssClass: 'picture-view-modal' })) === 'CHANGED') await this.reload();
  }

  protected async takePicture(): Promise<void> {
    await this.work.run('take', async () => {
      const camera = this.camera();
      this.asked.set(camera);
      try {
        await this.service.take(camera);
      } catch (error) {
        if (!this.logger.isTold(error)) this.logger.showToast(`${this.tp.transform('SOMETHING_WRONG')}. ${this.tp.transform('TRY_AGAIN_LATER')}`, 2000);
        return;
      } finally {
        this.freshness.hear(); // a cloud that lags lists the picture later; and when only the answer was lost, there is one, too
      }
      this.logger.say('PIC_SAVED', 2000);
      void this.reload();
    });
  }
}
