import { Router } from '@angular/router';
import { TestBed } from '@angular/core/testing';
import { buildPanelKey, panelPath, parsePanelKey } from './panel-key.ts';

const NAMES = ['Home', 'Lake-house (old) 50% #2/B', 'crow-tyco', 'a;b=c?d&e:f', "Péter's 家", '', ' - '];

describe('panel key', () => {
  it.each(NAMES)('gives back the name "%s", also from an address', name => {
    const key = buildPanelKey(name, 'ajax', '00F1A701');
    expect(parsePanelKey(key)).toEqual({ name, type: 'ajax', id: '00F1A701' });
    const { segments } = TestBed.inject(Router).parseUrl(panelPath(key, 'zones')).root.children['primary']!;
    expect(segments.map(({ path, parameters }) => [path, parameters])).toEqual([
      ['main', {}],
      [key, {}],
      ['zones', {}],
    ]);
  });

  it.each([
    ['Home-crow-001D94061A01', 'Home', 'crow', '001D94061A01'],
    ['Home|Garage-tyco-0A1B2C', 'Home/Garage', 'tyco', '0A1B2C'],
    ['My crow house-001D94061A01', 'My crow house', 'crow', '001D94061A01'],
    ['Home-00F1A701', 'Home', undefined, '00F1A701'],
    ['00F1A701', '', undefined, '00F1A701'],
  ])('reads %s, whoever wrote it', (key, name, type, id) => {
    expect(parsePanelKey(key)).toEqual({ name, id, ...(type && { type }) });
  });
});
