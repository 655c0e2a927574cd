import type { Provider } from '@angular/core';
import { Documents } from '#platform/network/documents';
import { HttpFailure } from '#platform/network/http-request';
import { Store } from '#platform/store';
import { AccountService } from '#core/accounts/account.service';
import { Gathered } from '#core/reading/load';
import { Outputs } from '#panel/outputs';
import { click, enterPage, find, settle, told } from '#testing/page';
import { newRule } from './draft.ts';
import { SchedulerPage } from './scheduler.page.ts';
import { SchedulerService } from './scheduler.service.ts';

const rule = (id: string, deviceName: string, deviceId = 1) => ({
  ...newRule(),
  id,
  trigger: { type: 'CROW', name: { action: 'ZONE_STATE', device: 'Door', state: 'OPEN' } },
  event: { type: 'automation', params: { actions: [{ type: 'CROW', function: 'SWITCH_ON', deviceId, deviceName }] } },
});

const scheduler = { getAutomations: vi.fn(), getAllAutomationsForPanel: vi.fn(), deleteSchedule: vi.fn() };

async function enter(services: Provider = { provide: SchedulerService, useValue: scheduler }): Promise<HTMLElement> {
  await new Store().write({ macAndName: 'Home-crow-1', access_token: 'crow' });
  return enterPage(SchedulerPage, {
    providers: [services, { provide: AccountService, useValue: { current: async () => ({ uid: 'anna' }) } }],
  });
}

it('shows the rules of others though the own ones cannot be read, and offers a retry', async () => {
  scheduler.getAutomations.mockRejectedValueOnce(new HttpFailure('No reply came', 0)).mockResolvedValue([rule('1', 'Lamp')]);
  const heater = rule('2', 'Heater');
  heater.event.params.actions.push({ type: 'CROW', function: 'DISARM', deviceId: 2, deviceName: 'House' }); // nor is that hidden
  scheduler.getAllAutomationsForPanel.mockResolvedValue([
    { ...heater, uid: 'jonas', user: 'Jonas Berg' },
    { id: '3', trigger: { type: 'schedule' }, uid: 'gone', user: '' },
  ]);
  const page = await enter();
  expect(page.textContent).toContain('Failed to connect');
  expect(page.textContent).toMatch(/Switch on, Disarm.*Heater, House.*Zone state \(Open: Door\).*Jonas Berg.*Unknown.*Trigger: Unknown/s);
  const switches = [...page.querySelectorAll<HTMLIonToggleElement>('app-rule-card ion-toggle')];
  expect([switches.map(({ disabled }) => disabled), page.querySelector('app-rule-card button')]).toEqual([[true, true], null]); // only to look at
  await click(page, 'app-load-failed ion-button');
  expect(page.textContent).toContain('Lamp');
});

it('shows a lock where a rule turns one', async () => {
  scheduler.getAutomations.mockResolvedValue([rule('1', 'Front door'), rule('2', 'Lamp', 2)]);
  scheduler.getAllAutomationsForPanel.mockResolvedValue([]);
  const outputs = { list: async () => new Gathered([1, 2].map(id => ({ id, isLock: id === 1 }))) };
  const page = await enter([
    { provide: SchedulerService, useValue: scheduler },
    { provide: Outputs, useValue: outputs },
  ]);
  expect([...page.querySelectorAll('app-rule-card .row-icon ion-icon')].map(icon => icon.getAttribute('name'))).toEqual(['lock-closed', 'bulb']);
});

it('keeps a rule that the store does not let people delete, and says why', async () => {
  scheduler.getAutomations.mockResolvedValue([rule('1', 'Lamp')]);
  scheduler.getAllAutomationsForPanel.mockResolvedValue([]);
  scheduler.deleteSchedule.mockRejectedValueOnce(Object.assign(new Error('Refused'), { code: 'permission-denied' })).mockResolvedValue(undefined);
  const page = await enter();
  await click(page, '[aria-label=Delete]');
  expect(told().toasts.join()).toContain('have a permission to perform this action');
  expect(page.textContent).toContain('Lamp');
  await click(page, '[aria-label=Delete]');
  expect(page.textContent).not.toContain('Lamp');
});

it('shows what the store holds after a command whose answer got lost', async () => {
  scheduler.getAutomations.mockResolvedValueOnce([rule('1', 'Lamp')]).mockResolvedValue([]);
  scheduler.getAllAutomationsForPanel.mockResolvedValue([]);
  scheduler.deleteSchedule.mockRejectedValueOnce(Object.assign(new Error('No answer'), { code: 'unavailable' }));
  const page = await enter();
  await click(page, '[aria-label=Delete]');
  expect(page.textContent).not.toContain('Lamp');
});

it('switches on only the rule that people see', async () => {
  let stored = { ...rule('1', 'Lamp'), disabled: true };
  const change = async (_: string, __: string, edit: (now: object) => object) => void (stored = edit(stored) as typeof stored);
  const page = await enter({ provide: Documents, useValue: { find: async (path: string) => (path.endsWith('/anna/Rules') ? [stored] : []), change } });
  const toggle = find(page, 'ion-toggle');
  const switchOn = async () => {
    toggle.dispatchEvent(new CustomEvent('ionChange', { detail: { checked: true } }));
    await settle();
  };
  stored = { ...stored, event: rule('1', 'House').event }; // by another phone
  await switchOn();
  expect([stored.disabled, told().toasts]).toEqual([true, ['This preset has been changed on another phone. Check it before you switch it on.']]);
  expect(page.textContent).toContain('House');
  await switchOn();
  expect(stored.disabled).toBe(false);
});
