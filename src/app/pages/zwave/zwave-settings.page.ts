import { Component, inject, input, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { load } from '#core/reading/load';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { SwitchComponent } from '#ui/controls/switch.component';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { ZwaveChoice, type ZwaveSectionOptions } from '#panel/zwave/zwave-choice';
import { nameOf, type ZwaveDeviceEntry } from '#panel/zwave/zwave-devices';

/**
 * How the Z-Wave devices show: on the control page as this person wants it, on their own page the same for everybody who uses this phone.
 * Each change is kept at once.
 */
@Component({
  selector: 'app-zwave-settings',
  templateUrl: './zwave-settings.page.html',
  providers: [ZwaveChoice],
  imports: [IonButton, IonCard, IonCheckbox, IonFooter, IonIcon, IonItem, LoadedDirective, ModalFrameComponent, SwitchComponent, TranslatePipe],
})
export class ZwaveSettingsPage implements OnInit {
  readonly own = ownModal();
  private readonly choice = inject(ZwaveChoice);
  private readonly logger = inject(LoggerService);

  readonly devices = input.required<readonly ZwaveDeviceEntry[]>();

  protected readonly nameOf = nameOf;
  protected readonly reading = load(async () => ({ options: await this.choice.read(), hasRows: await this.choice.hasRows() }));

  ngOnInit(): void {
    void this.reading.run();
  }

  protected showSection(show: boolean): Promise<void> {
    return this.change(() => ({ show }));
  }

  /** Stores them in the order in which they were ticked. The control page shows them in the order of all devices. */
  protected showDevice({ device_id }: ZwaveDeviceEntry, isShown: boolean): Promise<void> {
    return this.change(({ devices }) => {
      const others = devices.filter(id => id !== device_id);
      return { devices: isShown ? [...others, device_id] : others };
    });
  }

  private async change(edit: (options: ZwaveSectionOptions) => Partial<ZwaveSectionOptions>): Promise<void> {
    try {
      const options = await this.choice.change(edit);
      this.reading.update(value => ({ ...value, options }));
    } catch (error) {
      this.logger.tell(error);
      await this.reading.run();
    }
  }

  protected readonly switchLayout = async (hasRows: boolean): Promise<void> => {
    await this.choice.setRows(hasRows);
    this.reading.update(value => ({ ...value, hasRows }));
  };
}
