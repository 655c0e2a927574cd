import type { PanelType } from '#core/records/stored-values';
import { entryOf, menuEntries } from './menu-entries.ts';

const ALWAYS = ['control', 'events', 'zones', 'users', 'options', 'zadazo-ra-zeru', 'dahua-devices', 'imou-devices', 'zwave', 'switch-panel', '', 'logout'];

describe('side menu', () => {
  it.each<[PanelType, string, string[]]>([
    ['crow', 'ZONES', ['camera', 'sensors', 'outputs', 'keypads', 'troubles', 'nexa']],
    ['tyco', 'DEVICES', ['camera', 'sensors', 'troubles', 'alarms']],
    ['ajax', 'DEVICES', ['rooms', 'groups', 'keypads', 'nexa']],
  ])('of a %s panel', (type, zones, further) => {
    const entries = menuEntries(`Home-${type}-1`, type, text => text);
    const shown = entries.filter(({ hidden }) => !hidden);
    expect(shown.map(({ id }) => id).sort()).toEqual([...ALWAYS, ...further].sort());
    expect(shown.find(({ id }) => id === 'zones')).toMatchObject({ label: zones, url: `/main/Home-${type}-1/zones` });
    expect([entries.length, entries[12]?.id]).toEqual([23, 'options']);
  });

  it.each([
    ['/main/Home-crow-1/zones', 'zones'],
    ['/main/Home-crow-1/Zones?from=control#top', 'zones'],
    ['/main/Home-crow-1/options/system-settings/ajax-hub-settings/privacy', 'options'],
    ['/main/events-crow-1/control', 'control'],
    ['/main/Home-crow-1', undefined],
    ['/start-panel', undefined],
  ])('marks at %s: %s', (address, id) => expect(entryOf(address)).toBe(id));
});
