import { Component, ElementRef, computed, effect, inject, signal, type OnInit } from '@angular/core';
import { FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { outsideAddress } from '#platform/local-clouds';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import { PasswordFieldComponent } from '#ui/fields/password-field.component';
import { requiredText } from '#ui/fields/required-text';
import { ScanService } from '#ui/fields/scan.service';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { CurrentPanel } from '#panel/current-panel';
import { WifiFieldsComponent, wifiForm } from '../wifi-fields.component.ts';
import { CopyFieldComponent } from './copy-field.component.ts';
import { NetworkJoining } from './network-joining.ts';
import { speaks5Ghz } from './next-step.ts';
import { Pairing } from './pairing.ts';
import { PairingState, type ShownCard } from './pairing-state.ts';
import { PanelRecords } from './panel-records.ts';

/** What each step is about: its title, a picture of the guide, and a sentence. */
const CARDS: Readonly<Record<ShownCard, { title: TextKey; picture?: string; text?: TextKey }>> = {
  scan: { title: 'QR_CODE', picture: 'scan' },
  power: { title: 'DAHUA_DEVICE_POWER_ON_TIP', picture: 'power' },
  password: { title: 'DAHUA_DEVICE_PASSWORD', picture: 'password' },
  'first-password': { title: 'DAHUA_DEVICE_INIT_PASSWORD', picture: 'password', text: 'DAHUA_DEVICE_INIT_PASSWORD_HELP' },
  'no-wifi': { title: 'DAHUA_DEVICE_NOT_WIFI', picture: 'wifi', text: 'DAHUA_DEVICE_NOT_WIFI_HELP' },
  wifi: { title: 'DAHUA_DEVICE_WIFI_PASSWORD', picture: 'wifi' },
  hotspot: { title: 'DAHUA_DEVICE_CONNECT_SOFTAP' },
  networks: { title: 'DAHUA_DEVICE_SELECT_WIFI' },
  listening: { title: 'DAHUA_DEVICE_COUNTDOWN', picture: 'near', text: 'DAHUA_DEVICE_COUNTDOWN_WAIT' },
  cloud: { title: 'DAHUA_DEVICE_CLOUD_CONNECT', picture: 'cloud', text: 'DAHUA_DEVICE_CLOUD_CONNECT_WAIT' },
  'in-hotspot': { title: 'DAHUA_BACK_TO_HOME_WIFI', picture: 'wifi', text: 'DAHUA_BACK_TO_HOME_WIFI_HELP' },
  'not-supported': { title: 'DAHUA_DEVICE_NOT_SUPPORTED', picture: 'failed', text: 'DAHUA_DEVICE_NOT_SUPPORTED_HELP' },
  failed: { title: 'DAHUA_DEVICE_NOT_SUCCESS', picture: 'failed', text: 'DAHUA_DEVICE_NOT_SUCCESS_HELP' },
};

/** A new camera, from the code on it to the panel's list. Answers whether one was added. */
@Component({
  selector: 'app-device-add',
  templateUrl: './device-add.component.html',
  styles: `
    .guide {
      display: grid;
      gap: 16px;
      white-space: pre-line;
    }
    .guide img {
      width: 100%;
      border-radius: var(--app-radius-small);
    }
    /* The camera's serial number stays in one line. */
    .card-title {
      font-size: min(var(--app-text-heading), 5vw);
    }
    .card-title small {
      font-size: min(var(--app-text-body), 4.4vw);
    }
    /* Some steps have no button. */
    .page-foot:empty {
      display: none;
    }
    /* On such screens the window is at most 700 px high. */
    @media (max-height: 700px), (min-width: 768px) {
      .page-body:not(.middle) > .spotlight > svg {
        width: 120px;
      }
    }
    form {
      display: contents;
    }
    form > * {
      width: 100%;
      text-align: start;
    }
  `,
  providers: [NetworkJoining, Pairing, PairingState, PanelRecords],
  imports: [
    BusyButtonComponent,
    CopyFieldComponent,
    IonButton,
    IonCard,
    IonFooter,
    IonIcon,
    IonItem,
    IonLabel,
    IonProgressBar,
    IonSpinner,
    ModalFrameComponent,
    PasswordFieldComponent,
    ReactiveFormsModule,
    TranslatePipe,
    WifiFieldsComponent,
  ],
})
export class DeviceAddComponent implements OnInit {
  readonly own = ownModal<{ reload: boolean }>();
  private readonly current = inject(CurrentPanel);
  private readonly logger = inject(LoggerService);
  private readonly scanner = inject(ScanService);
  protected readonly joining = inject(NetworkJoining);
  protected readonly pairing = inject(Pairing);
  private readonly records = inject(PanelRecords);
  protected readonly state = inject(PairingState);

  protected readonly addressOf = outsideAddress;
  protected readonly card = computed(() => CARDS[this.state.card()]);
  protected readonly about = computed(() => {
    const { deviceModel, catalog } = this.state.info() ?? {};
    return [deviceModel, catalog].filter(Boolean).join(' · ');
  });
  protected readonly has5Ghz = computed(() => !!this.state.info() && speaks5Ghz(this.state.info()!));
  protected readonly isTriedAgain = computed(() => this.state.wasTold() && ['wifi', 'hotspot'].includes(this.state.card()));
  /** The panel's own network, if it has one. */
  protected readonly panelWifi = signal<{ ssid: string; password: string } | undefined>(undefined);
  protected readonly work = oneAtATime<'scan'>();

  /** One field for the camera's password and for its safety code. */
  protected readonly passwordForm = new FormGroup({ devicePasswordInput: requiredText(Validators.minLength(8)) });
  protected readonly wifiForm = wifiForm();

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    effect(() => {
      this.state.card(); // each step is read from its top
      void host.querySelector('ion-content')?.scrollToTop?.();
    });
    effect(() => {
      if (this.state.card() === 'wifi') this.wifiForm.patchValue({ ssid: this.state.wifi() });
    });
  }

  ngOnInit(): void {
    void this.pairing.done.then(reload => this.own.close({ reload }));
    void this.readPanelWifi();
  }

  private async readPanelWifi(): Promise<void> {
    const panel = await this.current.read();
    if (panel.type === 'tyco') this.panelWifi.set(await this.records.panelWifi(panel.id));
  }

  protected openQR(): Promise<void> {
    return this.work.run('scan', async () => {
      try {
        const text = await this.scanner.scan('any');
        if (text) await this.pairing.read(text);
      } catch (error) {
        await this.logger.handleError(error, true);
      }
    });
  }

  protected passwordNext(): void {
    if (this.passwordForm.invalid) return;
    const { devicePasswordInput } = this.passwordForm.getRawValue();
    void (this.state.card() === 'password' ? this.pairing.passwordNext(devicePasswordInput) : this.pairing.startDevInitByIp(devicePasswordInput));
  }

  protected wifiNext(): void {
    const { ssid, password } = this.wifiForm.getRawValue();
    void this.pairing.wifiNext(ssid, password);
  }
}
