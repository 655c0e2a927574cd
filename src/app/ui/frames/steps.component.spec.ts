import { Component, signal } from '@angular/core';
import { click, enterPage, find, settle } from '#testing/page';
import { StepComponent, StepsComponent } from './steps.component.ts';

const open = signal(1);
const busy = signal(false);
const failure = signal<string | undefined>(undefined);
const locked = signal(false);
const anyOrder = signal(false);
const retry = vi.fn();

@Component({
  template: `
    <app-steps [(open)]="open" [busy]="busy()" [failure]="failure()" [locked]="locked()" [anyOrder]="anyOrder()" (retry)="retry()">
      <app-step heading="Trigger" [chosen]="open() > 1 ? 'Sunset' : ''"><input /></app-step>
      <app-step heading="Action">Choose an action</app-step>
      <app-step heading="Save">Save it</app-step>
    </app-steps>
  `,
  imports: [StepComponent, StepsComponent],
})
class StepsPage {
  readonly open = open;
  readonly busy = busy;
  readonly failure = failure;
  readonly locked = locked;
  readonly anyOrder = anyOrder;
  readonly retry = retry;
}

describe('steps', () => {
  let page: HTMLElement;
  const current = () => find(page, '[aria-current=step]');
  const headings = () => [...page.querySelectorAll('button.step-head')].map(({ textContent }) => textContent.trim().replace(/\s+/g, ' '));
  beforeEach(async () => {
    for (const flag of [busy, locked, anyOrder]) flag.set(false);
    open.set(1);
    failure.set(undefined);
    page = await enterPage(StepsPage);
    document.body.append(page);
  });
  afterEach(() => page.remove());

  it('opens a step that was done, with what was typed there; the focus follows', async () => {
    (find(page, 'input') as HTMLInputElement).value = '18:12';
    open.set(2);
    await settle();
    expect(document.activeElement?.textContent).toContain('Action');
    expect(headings()).toEqual(['Trigger Sunset']);
    await click(page, 'button', 'Trigger');
    expect(open()).toBe(1);
    expect(document.activeElement?.textContent).toContain('Trigger');
    expect((find(current(), 'input') as HTMLInputElement).value).toBe('18:12');
  });

  it('lets nothing be touched while its work runs, then tells the failure in the step', async () => {
    open.set(2);
    busy.set(true);
    await settle();
    expect([find(page, 'button.step-head').matches(':disabled'), find(current(), '.step-body').inert]).toEqual([true, true]);
    (document.activeElement as HTMLElement).blur();
    busy.set(false);
    failure.set('No connection');
    await settle();
    expect(find(current(), '[role=alert]').textContent).toBe('No connection');
    expect(document.activeElement?.textContent).toContain('Action');
    await click(current(), 'ion-button', 'Retry');
    expect(retry).toHaveBeenCalledOnce();
  });

  it.each([
    ['locked', locked, []],
    ['in any order', anyOrder, ['Trigger Sunset', 'Save']],
  ])('%s: other headings open their steps', async (_, flag, buttons) => {
    flag.set(true);
    open.set(2);
    await settle();
    expect(headings()).toEqual(buttons);
  });
});
