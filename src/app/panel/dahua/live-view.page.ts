import { Component, DestroyRef, ElementRef, afterNextRender, inject, input, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { fromEvent, merge } from 'rxjs';
import { SessionService } from '#core/accounts/session.service';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { CloseButtonComponent } from '#ui/frames/close-button.component';
import { LoadFailedComponent } from '#ui/states/load-failed.component';

/** Milliseconds without a new picture, after which nobody may take the last one for what happens now. */
const PATIENCE = 5000;

/** Live pictures of a camera, in browsers; phones have the vendor's own player. A modal with the classes "picture-view-modal" and "live-view-modal". */
@Component({
  selector: 'app-live-view',
  templateUrl: './live-view.page.html',
  styleUrl: './live-view.page.css',
  imports: [CloseButtonComponent, IonButtons, IonContent, IonHeader, IonIcon, IonSpinner, IonToolbar, LoadFailedComponent, TranslatePipe],
})
export class LiveViewPage {
  readonly own = ownModal();

  /** The channel's name. */
  readonly heading = input.required<string>();
  /** Somebody rings at this door. */
  readonly isCall = input(false);
  /** The pictures as they come, until `signal` ends them. */
  readonly watch = input.required<(signal: AbortSignal) => AsyncIterable<Blob>>();
  /** Closes this one, because another live picture takes its place. */
  readonly closing = input<AbortSignal>();

  protected readonly state = signal<'loading' | 'playing' | 'ended'>('loading');
  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
  private watching = new AbortController();

  constructor() {
    afterNextRender(() => {
      this.closing()?.addEventListener('abort', () => void this.own.close());
      void this.play();
    });
    merge(inject(SessionService).ended, fromEvent(window, 'popstate'))
      .pipe(takeUntilDestroyed())
      .subscribe(() => void this.own.close());
    // Whoever leaves the app watches no more, and comes back to what happens then.
    const follow = () => (document.hidden ? this.watching.abort() : void this.play());
    document.addEventListener('visibilitychange', follow);
    inject(DestroyRef).onDestroy(() => {
      document.removeEventListener('visibilitychange', follow);
      this.watching.abort();
    });
  }

  protected async play(): Promise<void> {
    this.watching.abort();
    if (document.hidden) return;
    const watching = (this.watching = new AbortController());
    this.state.set('loading');
    let timer = setTimeout(() => watching.abort(), PATIENCE);
    const isOver = new Promise<never>((_, reject) => watching.signal.addEventListener('abort', reject));
    try {
      const pictures = this.watch()(watching.signal)[Symbol.asyncIterator]();
      for (let next = await Promise.race([pictures.next(), isOver]); !next.done; next = await Promise.race([pictures.next(), isOver])) {
        await this.draw(next.value);
        this.state.set('playing');
        clearTimeout(timer);
        timer = setTimeout(() => watching.abort(), PATIENCE);
      }
    } catch {
      // It broke off, or nobody watches any more.
    }
    clearTimeout(timer);
    if (this.watching === watching) this.state.set('ended');
  }

  private async draw(picture: Blob): Promise<void> {
    const image = await createImageBitmap(picture);
    const canvas = this.canvas().nativeElement;
    if (canvas.width !== image.width) [canvas.width, canvas.height] = [image.width, image.height];
    canvas.getContext('2d')!.drawImage(image, 0, 0);
    image.close();
  }
}
