import { Injectable, Injector, inject } from '@angular/core';
import { Announcer } from './announcer.ts';
import { markup, type Message } from './markup.ts';
import { MissingScripts } from './missing-scripts.ts';
import { redact } from './redact.ts';
import { keepClear } from './toast-place.ts';

export type ToastColor = 'alwaysDark' | 'success' | 'warning' | 'danger';

interface Waiting {
  message: Message;
  duration: number;
  position: 'top' | 'bottom';
  color: ToastColor;
}

/** Short messages at the edge of the screen. Everybody shows them through `Overlays`. */
@Injectable({ providedIn: 'root' })
export class Toasts {
  private readonly announcer = inject(Announcer);
  private readonly injector = inject(Injector);
  private readonly scripts = inject(MissingScripts);

  private readonly waiting: Waiting[] = [];
  private isShowing = false;
  private lastText = '';

  /** One at a time, in the order asked for. A text that equals the last one accepted is dropped until a toast has gone. */
  show(message: Message, duration = 1000, position: 'top' | 'bottom' = 'bottom', color: ToastColor = 'alwaysDark'): void {
    const text = markup(message);
    if (text === this.lastText) return;
    this.lastText = text;
    this.waiting.push({ message, duration, position, color });
    if (!this.isShowing) void this.showNext();
  }

  /** Something has happened at home. It stays for as long as reading it takes, and who listens hears it at once, even while its toast has to wait for others. */
  showNews(text: string): void {
    if (this.isShowing) this.announcer.say(text, true);
    this.show(text, Math.min(2000 + 50 * text.length, 12_000), 'top');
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
      const leave = keepClear(toast, next.position);
      await toast
        .present()
        .then(() => toast.onDidDismiss())
        .finally(leave);
    } catch (error) {
      this.scripts.notice(error);
      console.error('A message was not shown', redact(error));
    }
    this.lastText = '';
    void this.showNext();
  }
}
