import { Component, inject, signal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { pause } from '#platform/pause';
import type { Language } from '#core/records/stored-values';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { LANGUAGES, TranslateService } from '#core/texts/translate.service';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';

/** Milliseconds in which people see the mark move to the chosen language. */
const PAUSE = 200;

/** The language chooser. As a modal it answers with the language that the app speaks now; with nothing when it was cancelled. */
@Component({
  selector: 'app-ch-language',
  template: `
    <app-modal-frame [heading]="'CHANGE_LANG' | tp">
      <ion-radio-group [value]="currentLang()" [attr.aria-label]="'CHANGE_LANG' | tp" (ionChange)="choose($event.detail.value)">
        @for (language of languages; track language) {
          <ion-item lines="full">
            <img slot="start" [src]="'assets/lang_flags/' + language + '.png'" alt="" />
            <ion-radio [value]="language">{{ language | tp }}</ion-radio>
          </ion-item>
        }
      </ion-radio-group>
    </app-modal-frame>
  `,
  styles: `
    img {
      width: 32px;
      height: 24px;
      border-radius: 4px;
    }
  `,
  imports: [IonItem, IonRadio, IonRadioGroup, ModalFrameComponent, TranslatePipe],
})
export class ChLanguagePage {
  readonly own = ownModal<Language | ''>();
  private readonly logger = inject(LoggerService);
  private readonly translate = inject(TranslateService);

  protected readonly languages = LANGUAGES;
  protected readonly currentLang = signal(this.translate.get());

  protected async choose(language: Language): Promise<void> {
    this.currentLang.set(language);
    try {
      const loaded = await this.translate.use(language);
      await pause(PAUSE);
      await this.own.close(loaded);
    } catch (error) {
      void this.logger.handleError(error);
    }
  }
}
