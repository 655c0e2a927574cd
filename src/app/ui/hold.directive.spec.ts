import { Component } from '@angular/core';
import { enterPage, find, settle } from '#testing/page';
import { HoldDirective } from './hold.directive.ts';

const told: string[] = [];

@Component({
  template: `<button [appHold]="400" (held)="tell('held')" (ticked)="tell('tick')" (released)="tell('released')" (click)="tell('tap')"><i>Arm</i></button>`,
  imports: [HoldDirective],
})
class CirclePage {
  tell = (what: string) => told.push(what);
}

const touch = (target: EventTarget, type: string, clientY = 0) =>
  target.dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true, button: 0, clientY }));

describe('hold control', () => {
  let button: HTMLElement;
  beforeEach(async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    button = find(await enterPage(CirclePage), 'button');
    told.length = 0;
  });

  const press = (milliseconds: number, end: () => void) => {
    touch(button, 'pointerdown');
    vi.advanceTimersByTime(milliseconds);
    end();
    vi.advanceTimersByTime(2000);
  };
  const lift = () => {
    touch(button, 'pointerup');
    button.click();
  };

  it.each<[string, number, () => void, string[]]>([
    ['a tap', 300, lift, ['released', 'tap']],
    ['a hold is no tap', 700, lift, ['held', 'tick', 'released']],
    ['held on', 1500, lift, ['held', 'tick', 'tick', 'tick', 'released']],
    [
      'what stands inside changes meanwhile',
      600,
      () => (touch(button.firstElementChild!, 'pointerleave'), vi.advanceTimersByTime(100), lift()),
      ['held', 'tick', 'released'],
    ],
    ['the finger scrolls', 600, () => touch(document.body, 'pointermove', 30), ['released']],
    ['the finger leaves', 600, () => touch(button, 'pointerleave'), ['released']],
    ['the system takes the touch', 600, () => touch(document.body, 'pointercancel'), ['released']],
  ])('%s', (_, milliseconds, end, expected) => {
    press(milliseconds, end);
    expect(told).toEqual(expected);
  });

  it('takes the next tap again', () => {
    press(700, () => touch(button, 'pointerleave'));
    press(100, lift);
    expect(told).toEqual(['held', 'tick', 'released', 'released', 'tap']);
  });

  it('says what to do while it is pressed and for a moment after a tap, but not once it was held', async () => {
    const isSaid = async () => (await settle(), button.classList.contains('pressed'));
    touch(button, 'pointerdown');
    expect(await isSaid()).toBe(true);
    lift();
    expect(await isSaid()).toBe(true);
    vi.advanceTimersByTime(700);
    expect(await isSaid()).toBe(false);
    touch(button, 'pointerdown');
    vi.advanceTimersByTime(700);
    expect(await isSaid()).toBe(false);
    lift();
    expect(await isSaid()).toBe(false);
  });

  it('can be held with a key', () => {
    button.dispatchEvent(new KeyboardEvent('keydown', { key: ' ', code: 'Space', bubbles: true }));
    vi.advanceTimersByTime(700);
    button.dispatchEvent(new KeyboardEvent('keyup', { key: ' ', bubbles: true }));
    button.click();
    expect(told).toEqual(['held', 'tick', 'released']);
  });
});
