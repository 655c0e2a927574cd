import { Component, signal } from '@angular/core';
import { enterPage, find, settle, told, type } from '#testing/page';
import { NumberComponent } from './number.component.ts';

const delay = signal<number | null>(30);
const isOpen = signal(true);
const slider = signal(false);
const command = vi.fn<(delay: number) => Promise<void>>();

@Component({
  template: `
    @if (isOpen()) {
      <app-number label="Delay" outside="0 to 120!" [slider]="slider()" [min]="0" [max]="120" [value]="delay()" [command]="command" />
    }
  `,
  imports: [NumberComponent],
})
class NumberPage {
  readonly delay = delay;
  readonly isOpen = isOpen;
  readonly slider = slider;
  readonly command = command;
}

let page: HTMLElement;
const enter = async (isSlider: boolean) => {
  slider.set(isSlider);
  page = await enterPage(NumberPage);
};
beforeEach(() => {
  delay.set(30);
  isOpen.set(true);
  command.mockReset().mockImplementation(async wanted => delay.set(wanted));
});

describe('a typed number', () => {
  const field = () => find(page, 'input') as HTMLInputElement;
  const typeOnly = async (text: string) => {
    field().value = text;
    field().dispatchEvent(new Event('input', { bubbles: true }));
    await settle();
  };
  beforeEach(() => enter(false));

  it.each([
    ['120', [120], '120', ''],
    ['030', [], '30', ''],
    ['121', [], '', '0 to 120!'],
    ['-1', [], '', '0 to 120!'],
    ['1.5', [], '', '0 to 120!'],
    ['', [], '', '0 to 120!'],
  ])('"%s" is sent when its field is left, unless it is out of the limits', async (text, sent, shown, refusal) => {
    await typeOnly(text);
    expect(command).not.toHaveBeenCalled();
    await type(page, 'ion-input', text);
    expect(command.mock.calls.flat()).toEqual(sent);
    expect([field().value, page.querySelector('[role=alert]')?.textContent ?? '']).toEqual([shown, refusal]);
  });

  it.each([
    ['45', [45], []],
    ['999', [], ['0 to 120!']],
  ])('"%s" is checked and sent, too, when the view is closed', async (text, sent, toasts) => {
    await typeOnly(text);
    isOpen.set(false);
    await settle();
    expect(command.mock.calls.flat()).toEqual(sent);
    expect(told().toasts).toEqual(toasts);
  });

  it('keeps what is being typed when the value is read anew, and goes back when the cloud refuses', async () => {
    await typeOnly('4');
    delay.set(60);
    await settle();
    expect(field().value).toBe('4');
    command.mockReset().mockRejectedValue(new Error('offline'));
    await type(page, 'ion-input', '45');
    expect(field().value).toBe('60');
    expect(told().toasts).toEqual(['Something went wrong']);
  });
});

describe('a slider', () => {
  const slide = (...positions: number[]) => {
    for (const position of positions) (find(page, 'ion-range') as HTMLIonRangeElement).value = position;
  };
  beforeEach(async () => {
    await enter(true);
    vi.useFakeTimers();
  });

  it('sends where it rests; moved while that runs, it sends its last place afterwards', async () => {
    const ends: (() => void)[] = [];
    command.mockReset().mockImplementation(wanted => new Promise(resolve => ends.push(() => (delay.set(wanted), resolve()))));
    slide(31, 35, 40);
    await vi.advanceTimersByTimeAsync(400);
    expect(command).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(200);
    slide(50);
    await vi.advanceTimersByTimeAsync(600);
    slide(60);
    await vi.advanceTimersByTimeAsync(600);
    expect(command.mock.calls.flat()).toEqual([40]);
    ends[0]!();
    await settle();
    expect(command.mock.calls.flat()).toEqual([40, 60]);
    ends[1]!();
    await settle();
    expect(find(page, 'b').textContent).toBe('60');
  });

  it('sends nothing that nobody has moved', async () => {
    for (const known of [50, null, 20]) {
      delay.set(known);
      await settle();
      await vi.advanceTimersByTimeAsync(600);
    }
    expect(command).not.toHaveBeenCalled();
  });

  it('sends its place when the view is closed before it rests', async () => {
    slide(33);
    isOpen.set(false);
    await settle();
    expect(command.mock.calls.flat()).toEqual([33]);
  });
});
