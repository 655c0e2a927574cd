import { Component, signal } from '@angular/core';
import { enterPage, find, settle, told } from '#testing/page';
import { SwitchComponent } from './switch.component.ts';

const isOn = signal(false);
const command = vi.fn<(on: boolean) => Promise<void>>();

@Component({ template: `<app-switch [value]="isOn()" [command]="command">Garden lights</app-switch>`, imports: [SwitchComponent] })
class SwitchPage {
  readonly isOn = isOn;
  readonly command = command;
}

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
