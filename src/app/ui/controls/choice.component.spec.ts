import { Component, signal } from '@angular/core';
import { enterPage, find, settle, told } from '#testing/page';
import { ChoiceComponent } from './choice.component.ts';

const room = signal('hall');
const command = vi.fn<(room: string) => Promise<void>>();

@Component({ template: `<app-choice label="Room" [value]="room()" [choices]="rooms" [command]="command" />`, imports: [ChoiceComponent] })
class ChoicePage {
  readonly room = room;
  readonly command = command;
  readonly rooms = [
    { value: 'hall', text: 'Hall' },
    { value: 'attic', text: '<b>Attic</b>' },
  ];
}

describe('choice', () => {
  let select: HTMLIonSelectElement;
  /** What a screen reader says. */
  const expectName = (name: string) => vi.waitFor(() => expect(select.shadowRoot?.querySelector('button')?.ariaLabel).toBe(name), { timeout: 10_000 });
  const choose = async (value: string) => {
    await select.open();
    find(document, 'ion-action-sheet button', value).click();
    await settle();
  };
  beforeEach(async () => {
    room.set('hall');
    command.mockReset();
    select = find(await enterPage(ChoicePage), 'ion-select') as HTMLIonSelectElement;
  });

  it('shows what was chosen at once, and goes back when that was refused', async () => {
    let refuse!: (error: Error) => void;
    command.mockReturnValue(new Promise((_, reject) => (refuse = reject)));
    await expectName('Room, Hall');
    await choose('Attic');
    await expectName('Room, <b>Attic</b>');
    refuse(new Error('offline'));
    await settle();
    await expectName('Room, Hall');
    expect(told().toasts).toEqual(['Something went wrong']);
    expect(command.mock.calls).toEqual([['attic']]);
  });
});
