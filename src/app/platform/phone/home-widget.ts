import { Injectable } from '@angular/core';
import { Capacitor, registerPlugin } from '@capacitor/core';
import { SETTINGS } from '#platform/settings';
import { changeSimulatedPhone, simulatedPhone } from './simulated-phone.ts';

interface NorvaneWidgetPlugin {
  /** Done when the widget has taken it over. */
  saveWidget(widget: { text: string }): Promise<void>;
}
const plugin = registerPlugin<NorvaneWidgetPlugin>('NorvaneWidgetPlugin');

/** The widgets on the phone's home screen. They and their plugin aren't part of this project: without them it fails. */
@Injectable({ providedIn: 'root' })
export class HomeWidget {
  async save(text: string): Promise<void> {
    if (Capacitor.isNativePlatform()) return plugin.saveWidget({ text });
    if (!SETTINGS.localClouds || !simulatedPhone().native) throw new Error('There are no widgets');
    changeSimulatedPhone({ widget: text });
  }
}
