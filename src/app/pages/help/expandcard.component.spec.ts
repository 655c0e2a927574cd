import { Component } from '@angular/core';
import { click, enterPage, find } from '#testing/page';
import { ExpandcardComponent } from './expandcard.component.ts';

@Component({ template: '<expandcard title="Ethernet" secondTitle="(DHCP)">192.168.1.20</expandcard>', imports: [ExpandcardComponent] })
class SettingsPage {}

it('opens and closes at its header, and tells so', async () => {
  const page = await enterPage(SettingsPage);
  const states = [];
  for (let tap = 0; tap < 3; tap++) {
    states.push([find(page, 'button', 'Ethernet (DHCP)').ariaExpanded, find(page, '.content', '192').hidden]);
    await click(page, 'button');
  }
  expect(states).toEqual([
    ['false', true],
    ['true', false],
    ['false', true],
  ]);
});
