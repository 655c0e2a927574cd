import { Injectable, Injector, inject } from '@angular/core';
import { markup, type Message } from './markup.ts';
import { TranslatePipe } from './translate.pipe.ts';

export type ToastColor = 'alwaysDark' | 'success' | 'warning' | 'danger';

interface Waiting {
  message: Message;
  duration: number;
  position: 'top' | 'bottom';
  color: ToastColor;
}

/** Toasts, the loading overlay and questions. The framework's parts for them are loaded when they are first needed. */
@Injectable({ providedIn: 'root' })
export class Overlays {
  private readonly injector = inject(Injector);
  private readonly tp = inject(TranslatePipe);

  private readonly waiting: Waiting[] = [];
  private isShowing = false;
  private lastText = '';

  /** One at a time, in the order asked for. A text that equals the last one accepted is dropped until a toast has gone. */
  showToast(message: Message, duration = 1000, position: 'top' | 'bottom' = 'bottom', color: ToastColor = 'alwaysDark'): void {
    const text = markup(message);
    if (text === this.lastText) return;
    this.lastText = text;
    this.waiting.push({ message, duration, position, color });
    if (!this.isShowing) void this.showNext();
  }

  private async showNext(): Promise<void> {
    const next = this.waiting.shift();
    this.isShowing = !!next;
    if (!next) return;
    try {
      const { ToastController } = await import('@ionic/angular/toast-controller');
      const toast = await this.injector.get(ToastController).create({
        message: markup(next.message),
        duration: next.duration,
        position: next.position,
        color: next.color,
        mode: 'ios',
        cssClass: 'toastTextCenter',
      });
      await toast.present();
      await toast.onDidDismiss();
    } finally {
      this.lastText = '';
      void this.showNext();
    }
  }

  private loading: Promise<HTMLIonLoadingElement> | undefined;

  /** Blocks the screen until `dismissLoading`. A second one takes the first one's place. */
  async presentLoading(message?: string): Promise<void> {
    const before = this.loading;
    const mine = (this.loading = (async () => {
      await (await before)?.dismiss();
      const { LoadingController } = await import('@ionic/angular/loading-controller');
      const overlay = await this.injector.get(LoadingController).create({ ...(message && { message: markup(message) }), backdropDismiss: false });
      await overlay.present();
      return overlay;
    })());
    await mine;
  }

  async dismissLoading(): Promise<void> {
    const open = this.loading;
    this.loading = undefined;
    await (await open)?.dismiss();
  }

  /**
   * Resolves with the answer: true for "YES" or "OK", false for "NO" and when it was closed otherwise. With `okOnly` there is
   * nothing to decline.
   */
  async presentConfirmALert(header: string, message?: Message, okOnly = false, subHeader?: string): Promise<boolean> {
    const { AlertController } = await import('@ionic/angular/alert-controller');
    const yes = { text: this.tp.transform(okOnly ? 'OK' : 'YES'), role: 'confirm', cssClass: 'dark' };
    const alert = await this.injector.get(AlertController).create({
      header,
      ...(message && { message: markup(message) }),
      ...(subHeader && { subHeader }),
      backdropDismiss: false,
      buttons: okOnly ? [yes] : [{ text: this.tp.transform('NO'), role: 'cancel', cssClass: 'dark' }, yes],
    });
    await alert.present();
    return (await alert.onDidDismiss()).role === 'confirm';
  }

  /** Closes every open modal, the topmost first. */
  async closeModal(): Promise<void> {
    const { ModalController } = await import('@ionic/angular/modal-controller');
    const modals = this.injector.get(ModalController);
    for (let top = await modals.getTop(); top; top = await modals.getTop()) {
      if (!(await top.dismiss())) return;
    }
  }

  /** Closes the topmost modal; false when there was none. */
  async closeTopModal(): Promise<boolean> {
    const { ModalController } = await import('@ionic/angular/modal-controller');
    const top = await this.injector.get(ModalController).getTop();
    await top?.dismiss();
    return !!top;
  }

  /** A question or the loading overlay is open: until it goes, nothing below it may change. */
  isPageBlocked(): boolean {
    return !!document.querySelector(':is(ion-alert, ion-loading):not(.overlay-hidden)');
  }
}
