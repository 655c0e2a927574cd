import { Component, inject, signal } from '@angular/core';
import { enterPage, settle } from '#testing/page';
import { Announcer } from './announcer.ts';

const alarms = signal<string[] | undefined>(undefined);

@Component({ template: '' })
class AlarmsPage {
  constructor() {
    inject(Announcer).sayNew(alarms);
  }
}

it('says each new alarm at once, none that was there before, and what comes next as well', async () => {
  await enterPage(AlarmsPage);
  const region = document.getElementById('heard')!;
  const said: string[] = [];
  new MutationObserver(changes => changes.forEach(({ addedNodes: [line] }) => line && said.push(`${region.ariaLive}: ${line.textContent}`))).observe(region, {
    childList: true,
  });
  for (const list of [['Fire'], undefined, ['Fire', 'Flood', 'Panic'], ['Fire', 'Flood', 'Panic']]) {
    alarms.set(list);
    await settle();
  }
  expect(said).toEqual(['assertive: Flood', 'assertive: Panic']);
});
