import { Injectable, Injector, inject } from '@angular/core';
import type { AlertButton, AlertInput } from '@ionic/core';
import { MissingScripts } from '#platform/missing-scripts';
import { redact } from '#core/records/redact';
import { markup, type Message } from '#core/texts/markup';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { ENDED, Modals } from './modals.ts';
import { Toasts } from './toasts.ts';

/** Codes are masked, and typed on the number keys. */
interface Field {
  text: string;
  isCode?: boolean;
  isPhone?: boolean;
  isEmail?: boolean;
  /** Masked, too. */
  isPassword?: boolean;
  /** Filled in already. */
  value?: string;
}

export interface Question<Name extends string> {
  subHeader?: string;
  message?: Message | undefined;
  /** False keeps the question open; the user must be told why. It may take its time, for a cloud that has to accept it, too. */
  accept?: (values: Record<Name, string>) => boolean | Promise<boolean>;
  /** On the button, in place of "OK". */
  ok?: TextKey;
}

/** Other words for a deletion that isn't a usual one. */
interface Deletion {
  header?: TextKey;
  subHeader?: TextKey;
  yes?: TextKey;
}

interface Alert {
  header: string;
  inputs?: AlertInput[];
  message?: Message | undefined;
  subHeader?: string | undefined;
  buttons: AlertButton[];
  /** A tap beside it closes it. */
  backdropDismiss?: boolean;
}

/** Toasts, the loading overlay and questions. The framework's parts for them are loaded when they are first needed. */
@Injectable({ providedIn: 'root' })
export class Overlays {
  private readonly injector = inject(Injector);
  private readonly modals = inject(Modals);
  private readonly scripts = inject(MissingScripts);
  private readonly toasts = inject(Toasts);
  private readonly tp = inject(TranslatePipe);

  /**
   * Loads the scripts of messages and questions before there is one: a message that the connection is lost couldn't load them any
   * more. To be called after the first page, which must not wait for them.
   */
  async prepare(): Promise<void> {
    await Promise.allSettled([
      import('@ionic/angular/alert-controller').then(({ AlertController }) => this.injector.get(AlertController)),
      import('@ionic/angular/loading-controller').then(({ LoadingController }) => this.injector.get(LoadingController)),
      import('@ionic/angular/toast-controller').then(({ ToastController }) => this.injector.get(ToastController)),
      import('@ionic/angular/modal-controller'),
      import('#core/signed-in/vendor-sessions'),
      import('./window-logger.ts'),
    ]);
  }

  showToast(...toast: Parameters<Toasts['show']>): void {
    this.toasts.show(...toast);
  }

  showNews(text: string): void {
    this.toasts.showNews(text);
  }

  private loading: Promise<HTMLIonLoadingElement | undefined> = Promise.resolve(undefined);

  /**
   * Blocks the screen until `dismissLoading`. A second one takes the first one's place. With `canBeLeft` the back key and a tap take
   * it away before: people needn't wait for what takes long.
   */
  async presentLoading(message?: string, canBeLeft = false): Promise<void> {
    await this.changeLoading(async () => {
      const { LoadingController } = await import('@ionic/angular/loading-controller');
      const overlay = await this.injector.get(LoadingController).create({ ...(message && { message: markup(message) }), backdropDismiss: canBeLeft });
      await overlay.present();
      return overlay;
    });
  }

  /** False when people have left it before. */
  dismissLoading(): Promise<boolean> {
    return this.changeLoading(async () => undefined);
  }

  /** One change after the other: none stays open that nobody can close. */
  private async changeLoading(open: () => Promise<HTMLIonLoadingElement | undefined>): Promise<boolean> {
    const before = this.loading;
    let stood = true;
    this.loading = (async () => {
      stood = (await (await before)?.dismiss()) !== false;
      return open();
    })().catch(error => {
      this.scripts.notice(error);
      console.error('The loading overlay failed', redact(error));
      return undefined;
    });
    await this.loading;
    return stood;
  }

  /**
   * Resolves with the answer: true for "YES" or "OK", false for "NO" and when it was closed otherwise. With `okOnly` there is
   * nothing to decline.
   */
  async presentConfirmALert(header: string, message?: Message, okOnly = false, subHeader?: string): Promise<boolean> {
    const ok = { text: this.tp.transform('OK'), role: 'confirm', cssClass: 'dark' };
    const alert = await this.openAlert({ header, message, subHeader, buttons: okOnly ? [ok] : this.noAndYes() });
    return (await alert.onDidDismiss()).role === 'confirm';
  }

  /** True when it shall be deleted. */
  async presentDelete(message: Message, { header = 'DELETE', subHeader, yes = 'YES_DELETE' }: Deletion = {}): Promise<boolean> {
    const texts = { header: this.tp.transform(header), subHeader: subHeader && this.tp.transform(subHeader), message };
    const alert = await this.openAlert({ ...texts, buttons: this.noAndYes(['CANCEL', yes]) });
    return (await alert.onDidDismiss()).role === 'confirm';
  }

  /** For what can be decided later: a tap beside the question leaves it open, and answers undefined. */
  async presentDecision(header: string, message: Message): Promise<boolean | undefined> {
    const alert = await this.openAlert({ header, message, buttons: this.noAndYes(), backdropDismiss: true });
    const { role } = await alert.onDidDismiss();
    return role === 'confirm' ? true : role === 'cancel' ? false : undefined;
  }

  private noAndYes([no, yes]: [TextKey, TextKey] = ['NO', 'YES']): Alert['buttons'] {
    return [
      { text: this.tp.transform(no), role: 'cancel', cssClass: 'dark' },
      { text: this.tp.transform(yes), role: 'confirm', cssClass: 'dark' },
    ];
  }

  /** Asks for something to type. The values by the fields' names; undefined when it was cancelled. */
  async presentInputs<Name extends string>(
    header: string,
    fields: Record<Name, Field>,
    { subHeader, message, accept = () => true, ok = 'OK' }: Question<Name> = {},
  ): Promise<Record<Name, string> | undefined> {
    const alert = await this.openAlert({
      header,
      subHeader,
      message,
      inputs: (Object.entries(fields) as [Name, Field][]).map(([name, { text, isCode, isPhone, isEmail, isPassword, value }]) => ({
        name,
        value,
        placeholder: text,
        type: isCode || isPassword ? 'password' : isPhone ? 'tel' : isEmail ? 'email' : 'text',
        attributes: {
          'aria-label': text,
          autocomplete: isEmail ? 'email' : 'off',
          autocapitalize: isCode || isPassword || isEmail ? 'off' : 'sentences',
          ...(isCode && { inputmode: 'numeric' }),
        },
      })),
      buttons: [
        { text: this.tp.transform('CANCEL'), role: 'cancel', cssClass: 'dark' },
        { text: this.tp.transform(ok), role: 'ok', cssClass: 'dark', handler: accept },
      ],
    });
    alert.addEventListener('keydown', ({ key, target }) => {
      if (key === 'Enter' && target instanceof HTMLInputElement) alert.querySelector<HTMLElement>('.alert-button-role-ok')?.click();
    });
    const { role, data } = await alert.onDidDismiss<{ values: Record<Name, string> }>();
    return role === 'ok' ? data?.values : undefined;
  }

  /** Resolves as soon as it is shown. */
  async showAlert(header: string, subHeader: string): Promise<void> {
    await this.openAlert({ header, subHeader, buttons: [{ text: this.tp.transform('OK'), cssClass: 'dark' }] });
  }

  /**
   * People are on another page by now: who asked can't use the answer any more, and what was opened there has gone, too. Only what
   * came from outside stays: the page may still be on its way when somebody rings.
   */
  async endWithPage(): Promise<void> {
    const modals = [...document.querySelectorAll<HTMLIonModalElement>('ion-modal:not(.overlay-hidden, .outlives-page)')].reverse();
    await this.endQuestions();
    for (const modal of modals) await modal.dismiss(undefined, ENDED);
  }

  /** For a modal that goes while it asks something: that counts as "no". */
  async endQuestions(): Promise<void> {
    for (const alert of [...this.asked]) await alert.dismiss(undefined, ENDED);
  }

  private readonly asked = new Set<HTMLIonAlertElement>();

  private async openAlert({ message, subHeader, ...options }: Alert): Promise<HTMLIonAlertElement> {
    const { AlertController } = await import('@ionic/angular/alert-controller');
    const texts = { ...(message && { message: markup(message) }), ...(subHeader && { subHeader }) };
    const alert = await this.injector.get(AlertController).create({ backdropDismiss: false, ...options, ...texts });
    if (options.buttons.length > 1) {
      this.asked.add(alert);
      void alert.onDidDismiss().then(() => this.asked.delete(alert));
    }
    await this.modals.cover(alert);
    let field: HTMLInputElement | undefined;
    alert.addEventListener('focusin', ({ target }) => target instanceof HTMLInputElement && (field = target));
    await alert.present(); // takes the focus at its end, also from people who type already
    (field ?? alert.querySelector('input'))?.focus();
    return alert;
  }

  /** Closes every open modal, the topmost first. Never fails: what follows, like the way out of an expired session, must happen. */
  async closeModal(): Promise<void> {
    try {
      for (let top = await this.modals.top(); top; top = await this.modals.top()) {
        if (!(await top.dismiss(undefined, ENDED))) return;
      }
    } catch (error) {
      console.error('A modal was not closed', redact(error));
    }
  }

  /** As its own cross does: a form asks first. False when there was none. */
  async closeTopModal(): Promise<boolean> {
    const top = await this.modals.top();
    await top?.dismiss();
    return !!top;
  }

  /** For the Escape key. Modals that a tap beside them closes are left to the framework, which closes them by itself. */
  async escape(): Promise<void> {
    if (this.isPageBlocked() || document.querySelector(':is(ion-action-sheet, ion-popover):not(.overlay-hidden)')) return;
    if (!(await this.modals.top())?.backdropDismiss) await this.closeTopModal();
  }

  /** A question or the loading overlay is open: until it goes, nothing below it may change. */
  isPageBlocked(): boolean {
    return !!document.querySelector(':is(ion-alert, ion-loading):not(.overlay-hidden), dialog[open]');
  }
}
