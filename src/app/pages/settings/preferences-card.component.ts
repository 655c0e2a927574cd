import { Component, booleanAttribute, inject, input, signal } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { Sound } from '#platform/phone/sound';
import { Store } from '#platform/store';
import { AccountService } from '#core/accounts/account.service';
import { LoggerService } from '#core/screen/logger.service';
import { ThemeService } from '#core/screen/theme.service';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { SwitchComponent } from '#ui/controls/switch.component';
import { CurrentPanel } from '#panel/current-panel';

type Voice = 'female' | 'male';

/** How the app speaks and looks on this phone. What a vendor's panel lets people switch comes inside, and stands first. */
@Component({
  selector: 'app-preferences-card',
  templateUrl: './preferences-card.component.html',
  imports: [IonCard, IonItem, IonSegment, IonSegmentButton, SwitchComponent, TranslatePipe],
})
export class PreferencesCardComponent {
  private readonly account = inject(AccountService);
  private readonly current = inject(CurrentPanel);
  private readonly logger = inject(LoggerService);
  private readonly sound = inject(Sound);
  private readonly store = inject(Store);
  protected readonly theme = inject(ThemeService);

  /** The app can say aloud what was armed or disarmed at this panel: people choose whether, and with which voice. */
  readonly speaks = input(false, { transform: booleanAttribute });

  protected readonly hasVoiceFeedback = signal(false);
  protected readonly voice = signal<Voice>('male');

  constructor() {
    void this.read();
  }

  private async read(): Promise<void> {
    const { voiceFeedback, isFemaleVoice } = await this.store.read('voiceFeedback', 'isFemaleVoice');
    this.hasVoiceFeedback.set(voiceFeedback === true);
    this.voice.set(isFemaleVoice === true ? 'female' : 'male');
  }

  protected readonly switchVoiceFeedback = async (isOn: boolean): Promise<void> => {
    await this.store.set('voiceFeedback', isOn);
    this.hasVoiceFeedback.set(isOn);
  };

  protected async chooseVoice(voice: Voice): Promise<void> {
    this.voice.set(voice);
    await this.store.set('isFemaleVoice', voice === 'female');
    await this.sound.play(`en/hello_${voice}`).catch(error => this.logger.handleError(error));
  }

  protected async chooseTheme(isDark: boolean): Promise<void> {
    await this.theme.manualChange(isDark);
    const [panel, user] = await Promise.all([this.current.read(), this.account.current()]);
    const server = panel.type === 'tyco' ? { sU: panel.tyco.url, sV: panel.tyco.apiVersion } : {};
    void this.logger.addLogItem(`DARK_MODE:${isDark}`, { info: panel.id, userEmail: user?.email, ...server });
  }
}
