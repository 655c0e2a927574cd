import { linkedSignal, type Signal } from '@angular/core';
import type { Load } from '#core/load';
import type { AjaxDevice } from '#panel/hub-records';

/** What the pages of one device are opened with. */
export interface DeviceList {
  /** The one that was chosen. */
  readonly device: Signal<AjaxDevice>;
  /** Of the page that lists it: what is changed here shows there, and what is read there shows here. */
  readonly devices: Signal<Load<AjaxDevice[]>>;
}

export const latestDevice = ({ device, devices }: DeviceList): Signal<AjaxDevice> =>
  linkedSignal<AjaxDevice | undefined, AjaxDevice>({
    source: () => {
      const state = devices().state();
      return state.status === 'ready' ? state.value.find(({ id }) => id === device().id) : undefined;
    },
    computation: (found, before) => found ?? before?.value ?? device(),
  }).asReadonly();
