import { TestBed } from '@angular/core/testing';
import { HttpFailure } from '#platform/network/http';
import { Store } from '#platform/store';
import { TranslateService } from '#core/texts/translate.service';
import { SdkService } from '#sdk/sdk.service';
import { frame } from '#testing/page';
import { PanelEvents, type EventLog } from './panel-events.service.ts';

const sdk = { getEvents: vi.fn(), getEventsTyco: vi.fn(), getHubInfo: vi.fn() };
let service: PanelEvents;

async function open(macAndName: string): Promise<void> {
  const store = TestBed.inject(Store);
  await store.write({ macAndName, access_token: 'crow', userToken: 'user', sessionToken: 'session', serverUrl: 'pm.example.com', serverVersion: 9 });
  await store.write({ ajaxToken: 'old', ajaxUID: 'A1' });
}

beforeEach(() => {
  for (const call of Object.values(sdk)) call.mockReset();
  TestBed.configureTestingModule({ providers: [...frame(), { provide: SdkService, useValue: sdk }] });
  service = TestBed.inject(PanelEvents);
});

describe('the log of a hub', () => {
  /** Newest first. */
  let entries: object[];
  const happen = (count: number) => {
    const numbers = Array.from({ length: count }, (_, index) => entries.length + index);
    entries = [...numbers.reverse().map(number => ({ timestamp: 1e12 + number, eventCode: 'M_01_20', sourceObjectName: `Door ${number}` })), ...entries];
  };
  const doors = ({ events }: EventLog) => events.map(({ text }) => Number(/\d+/.exec(text)));
  const countdown = (from: number, to = 0) => Array.from({ length: from - to }, (_, index) => from - 1 - index);

  beforeEach(async () => {
    entries = [];
    sdk.getHubInfo.mockImplementation(async ({ body }: { body: { more: string } }) => {
      const page = Number(/^logs(?:\?page=(\d+))?$/.exec(body.more)![1] ?? 1);
      return entries.slice((page - 1) * 20, page * 20);
    });
    await open('Flat-ajax-77');
  });

  it.each([
    ['nothing', 0],
    ['a few events', 3],
    ['more than a page of events', 45],
  ])('comes page by page without gap or repeat, whatever is added meanwhile: %s', async (_, added) => {
    happen(50);
    let log = (await service.log()).found;
    expect(doors(log)).toEqual(countdown(50, 30));
    happen(added);
    log = await log.more!();
    expect(doors(log).slice(0, 21)).toEqual(countdown(50, 29));
    while (log.more) log = await log.more();
    expect(doors(log)).toEqual(countdown(50));
  });

  it.each([
    ['goes on with what has happened', 3, countdown(53)],
    ['begins anew after more than a page', 25, countdown(75, 55)],
  ])('that people have made longer %s', async (_, added, shown) => {
    happen(50);
    let log = await (await service.log()).found.more!();
    log = await log.more!();
    happen(added);
    log = (await service.log(log)).found;
    expect(doors(log)).toEqual(shown);
    while (log.more) log = await log.more();
    expect(doors(log)).toEqual(countdown(50 + added));
  });

  it('asks for the same page again after a failure', async () => {
    happen(25);
    const log = (await service.log()).found;
    sdk.getHubInfo.mockRejectedValueOnce(new HttpFailure('No connection', 0));
    await expect(log.more!()).rejects.toThrow('No connection');
    expect(doors(await log.more!())).toEqual(countdown(25));
  });

  it('ends after a page that is not full', async () => {
    happen(40);
    const log = await (await service.log()).found.more!();
    expect(doors(log)).toHaveLength(40);
    expect((await log.more!()).more).toBeUndefined();
    entries.length = 19;
    expect((await service.log()).found.more).toBeUndefined();
  });
});

it('reads as many events of a Crow panel as are wanted, and 70 for the log', async () => {
  await open('Home-crow-aabbcc');
  sdk.getEvents.mockResolvedValue({ count: 150, results: [{ cid: 3401, text: 'House armed by Anna Berg', created: '2026-03-14T07:42:10Z' }] });
  expect((await service.latest(10)).found).toHaveLength(1);
  expect((await service.log()).found).toEqual({ events: [expect.objectContaining({ text: 'House armed by Anna Berg' })] });
  const panel = { token: 'crow', control_panel_mac: 'aabbcc', page: 1 };
  expect(sdk.getEvents.mock.calls).toEqual([[{ ...panel, pageSize: 10 }], [{ ...panel, pageSize: 70 }]]);
});

it("turns PowerManage's list round, and asks for it in the user's language", async () => {
  await open('Cabin-tyco-123456');
  TestBed.inject(TranslateService).selectedLanguage.set('se');
  const event = (type_id: number, description: string) => ({ event: type_id, type_id, label: 'NONE', description, datetime: '2026-03-14 07:42:10' });
  sdk.getEventsTyco.mockResolvedValue([event(86, 'Larmat'), event(89, 'Avlarmat')]);
  expect((await service.latest(1)).found.map(({ text }) => text)).toEqual(['Avlarmat', 'Larmat']);
  expect(sdk.getEventsTyco.mock.lastCall).toEqual([
    { uToken: 'user', sToken: 'session', url: 'pm.example.com', apiVersion: 9, panelSerial: '123456', body: { lang: 'sv' } },
  ]);
});

it.each([
  ['Home-crow-aabbcc', sdk.getEvents, { detail: 'Out of order' }],
  ['Cabin-tyco-123456', sdk.getEventsTyco, {}],
  ['Flat-ajax-77', sdk.getHubInfo, undefined],
])('never takes a failure or a strange reply for an empty list: %s', async (panel, call, strange) => {
  await open(panel);
  call.mockRejectedValueOnce(new HttpFailure('No connection', 0)).mockResolvedValueOnce(strange);
  await expect(service.latest(10)).rejects.toThrow('No connection');
  await expect(service.latest(10)).rejects.toThrow();
});
