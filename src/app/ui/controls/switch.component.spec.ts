import { Component, signal } from '@angular/core';
import { HttpFailure } from '#platform/network/http-request';
import { load } from '#core/reading/load';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { enterPage, find, settle, told } from '#testing/page';
import { SwitchComponent } from './switch.component.ts';

const isOn = signal(false);
const command = vi.fn<(on: boolean) => Promise<void>>();

@Component({ template: `<app-switch [value]="isOn()" [command]="command">Garden lights</app-switch>`, imports: [SwitchComponent] })
class SwitchPage {
  readonly isOn = isOn;
  readonly command = command;
}

/** As the cloud has it; undefined: it can't be reached. */
const cloud = vi.fn<() => boolean | undefined>();

@Component({
  template: `<ng-container *appLoaded="state; let isOn"><app-switch [value]="isOn" [command]="command">Garden lights</app-switch></ng-container>`,
  imports: [LoadedDirective, SwitchComponent],
})
class LoadedSwitchPage {
  readonly command = command;
  readonly state = load(async () => cloud() ?? Promise.reject(new Error('offline')), { onError: () => undefined });
  readonly begun = this.state.run();
}

const OFFLINE = ['Failed to connect to the server, or no network connection. Try again later.'];

describe('switch', () => {
  let toggle: HTMLIonToggleElement;
  beforeEach(async () => {
    isOn.set(false);
    command.mockReset();
    toggle = find(await enterPage(SwitchPage), 'ion-toggle') as HTMLIonToggleElement;
  });
  /** As Ionic's toggle does it. */
  const touch = async () => {
    toggle.checked = !toggle.checked;
    toggle.dispatchEvent(new CustomEvent('ionChange', { detail: { checked: toggle.checked } }));
    await settle();
  };

  it('shows the change at once, and goes back when the command failed', async () => {
    let refuse!: (error: Error) => void;
    command.mockReturnValue(new Promise((_, reject) => (refuse = reject)));
    await touch();
    expect(toggle.checked).toBe(true);
    refuse(new Error('offline'));
    await settle();
    expect(toggle.checked).toBe(false);
    expect(told().toasts).toEqual(['Something went wrong']);
  });

  it('goes back even when the command fails before anything was drawn', async () => {
    command.mockRejectedValue(new Error('offline'));
    await touch();
    expect(toggle.checked).toBe(false);
  });

  it('sends one command at a time, and then shows what it is told', async () => {
    let done!: () => void;
    command.mockReturnValue(new Promise(resolve => (done = resolve)));
    await touch();
    await touch();
    expect(toggle.checked).toBe(true);
    isOn.set(true);
    done();
    await settle();
    expect(toggle.checked).toBe(true);
    isOn.set(false);
    await settle();
    expect(toggle.checked).toBe(false);
    expect(command.mock.calls).toEqual([[true]]);
  });
});

it.each([
  ['shows what the cloud has done', true, true, []],
  ['goes back when nothing was done', false, false, OFFLINE],
  ['goes back, and says that it is old, when nobody knows', undefined, false, OFFLINE],
])('after a lost answer a switch %s', async (_, outcome, shown, toasts) => {
  cloud.mockReset().mockReturnValue(false);
  const page = await enterPage(LoadedSwitchPage);
  command.mockReset().mockImplementation(async () => {
    cloud.mockReturnValue(outcome);
    throw new HttpFailure('No answer', 0);
  });
  const toggle = find(page, 'ion-toggle') as HTMLIonToggleElement;
  toggle.checked = true;
  toggle.dispatchEvent(new CustomEvent('ionChange', { detail: { checked: true } }));
  await settle();
  expect(toggle.checked).toBe(shown);
  expect(told().toasts).toEqual(toasts);
  expect(!!page.querySelector('app-load-failed')).toBe(outcome === undefined);
});
