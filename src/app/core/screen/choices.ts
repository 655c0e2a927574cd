import { Injectable, Injector, inject } from '@angular/core';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';

export interface Choice<T> {
  text: string;
  value: T;
  /** Of ionicons. */
  icon?: string;
  isCurrent?: boolean;
}

/** One of several, from a sheet at the lower edge. */
@Injectable({ providedIn: 'root' })
export class Choices {
  private readonly injector = inject(Injector);
  private readonly tp = inject(TranslatePipe);

  /** Undefined when people chose nothing. */
  async ask<T>(choices: readonly Choice<T>[], header?: TextKey): Promise<T | undefined> {
    const { ActionSheetController } = await import('@ionic/angular/action-sheet-controller');
    const buttons = choices.map(({ text, value, icon, isCurrent }) => ({
      text,
      data: value,
      ...(icon && { icon }),
      ...(isCurrent && { icon: 'caret-forward', htmlAttributes: { 'aria-current': 'true' } }),
    }));
    const sheet = await this.injector.get(ActionSheetController).create({ ...(header && { header: this.tp.transform(header) }), buttons });
    await sheet.present();
    return (await sheet.onDidDismiss<T>()).data;
  }
}
