import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Overlays } from '#core/screen/overlays';
import { enterPage, find, settle, told as toldPeople } from '#testing/page';
import { HoldDirective } from './hold.directive.ts';

const told: string[] = [];

@Component({
  template: `<button [appHold]="400" (held)="tell('held')" (ticked)="tell('tick')" (released)="tell('released')" (click)="tell('tap')"><i>Arm</i></button>`,
  imports: [HoldDirective],
})
class CirclePage {
  tell = (what: string) => told.push(what);
}

@Component({
  template: `<button [appHold]="400" [question]="question()" (held)="tell('held')" (confirmed)="tell('confirmed')" (click)="tell('tap')">Arm</button>`,
  imports: [HoldDirective],
})
class AskingPage {
  question = question;
  tell = (what: string) => told.push(what);
}
const question = signal<[string, string] | undefined>(undefined);

const touch = (target: EventTarget, type: string, clientY = 0) =>
  target.dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true, button: 0, pressure: type === 'pointerdown' ? 0.5 : 0, clientY }));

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

describe('for people who cannot hold', () => {
  let button: HTMLElement;
  beforeEach(async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    question.set(['Arm', 'House']);
    button = find(await enterPage(AskingPage), 'button');
    told.length = 0;
  });

  const key = (type: string, repeat = false) => button.dispatchEvent(new KeyboardEvent(type, { key: 'Enter', bubbles: true, cancelable: true, repeat }));
  /** As a browser does: the key clicks at once, and again with each repetition, unless the page has stopped that. */
  const pressEnter = (milliseconds: number) => {
    if (key('keydown')) button.click();
    for (let time = 50; time < milliseconds; time += 50) {
      vi.advanceTimersByTime(50);
      if (key('keydown', true)) button.click();
    }
    key('keyup');
  };

  it.each<[string, () => void]>([
    ['a plain click', () => button.click()],
    [
      'a press without weight and size, as phones’ screen readers send it',
      () => (button.dispatchEvent(new PointerEvent('pointerdown', { isPrimary: true })), button.click()),
    ],
    ['a short key', () => pressEnter(100)],
  ])('%s asks first', async (_, activate) => {
    toldPeople().answers.push(false, true);
    activate();
    await settle();
    expect([toldPeople().questions, told]).toEqual([['Arm\nHouse'], []]);
    activate();
    await settle();
    expect(told).toEqual(['confirmed']);
  });

  it('does nothing when somebody else has done it before the answer', async () => {
    vi.spyOn(TestBed.inject(Overlays), 'presentConfirmALert').mockImplementation(async () => {
      question.set(['Disarm', 'House']);
      await settle();
      return true;
    });
    button.click();
    await settle();
    expect(told).toEqual([]);
  });

  it.each([1000, 5000])('one press of a key is one hold: %i ms', async milliseconds => {
    pressEnter(milliseconds);
    await settle();
    expect([toldPeople().questions, told]).toEqual([[], ['held']]);
  });

  it('a key clicks once where nothing is asked, and not when it was held', async () => {
    question.set(undefined);
    await settle();
    pressEnter(300);
    expect(told).toEqual(['tap']);
    pressEnter(3000);
    expect(told).toEqual(['tap', 'held']);
  });
});
