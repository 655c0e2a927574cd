import { TestBed } from '@angular/core/testing';
import { Http } from '#platform/network/http';
import { enterPage } from '#testing/page';
import { AddonPage } from './addon.page.ts';
import { NexaService } from './nexa.service.ts';

it('shows what a bridge’s add-on writes, but runs nothing of it', async () => {
  const html = '<b>12 °C</b><img src="x" onerror="alert(1)"><script>alert(2)</script>';
  const data = [{ addons: [{ id: 'weather', name: 'Weather', html }] }, {}, { addons: [{ id: 'weather', name: 'Again' }] }];
  TestBed.configureTestingModule({ providers: [{ provide: Http, useValue: { send: async () => ({ success: true, data }) } }] });
  const addons = await TestBed.inject(NexaService).getAddons({ token: 't', bridgeId: 'A' });
  expect(addons.map(({ name }) => name)).toEqual(['Weather']);
  TestBed.resetTestingModule();

  const page = await enterPage(AddonPage, { inputs: { addon: addons[0] } });
  expect(page.querySelector('.letter')!.innerHTML).toBe('<b>12 °C</b><img src="x">');
  expect(page.textContent).toContain('Weather');
});
