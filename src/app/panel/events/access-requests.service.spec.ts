import { TestBed } from '@angular/core/testing';
import { HttpFailure } from '#platform/network/http';
import { Store } from '#platform/store';
import { Overlays } from '#core/screen/overlays';
import { SdkService } from '#sdk/sdk.service';
import { appear, click, frame, told } from '#testing/page';
import { AccessRequests } from './access-requests.service.ts';

const request = { requestId: 7, proName: 'Even <b>Dahl</b>', proEmail: 'even@example.com', accessTimeHours: 8 };
const sdk = { getHubInfo: vi.fn(), updateAccessRequestAjax: vi.fn() };
let service: AccessRequests;

beforeEach(async () => {
  sdk.getHubInfo.mockReset().mockResolvedValue(request);
  sdk.updateAccessRequestAjax.mockReset().mockResolvedValue({});
  TestBed.configureTestingModule({ providers: [...frame(), { provide: SdkService, useValue: sdk }] });
  // The real question, and the toasts of the stand-in.
  const real = TestBed.runInInjectionContext(() => new Overlays());
  Object.assign(TestBed.inject(Overlays), { presentDecision: real.presentDecision.bind(real) });
  await TestBed.inject(Store).write({ macAndName: 'Flat-ajax-77', ajaxToken: 'new', ajaxUID: 'A1' });
  service = TestBed.inject(AccessRequests);
});

async function ask(answer: string): Promise<string> {
  const outcome = service.ask();
  const alert = await appear(document.body, 'ion-alert');
  await (answer ? click(alert, 'button', answer) : click(alert, 'ion-backdrop'));
  return outcome;
}

it.each([
  ['Yes', false, 'answered', ['Request allowed']],
  ['No', true, 'answered', ['Request denied']],
  ['', undefined, 'open', []],
])('sends only what the user answers: "%s"', async (answer, declined, outcome, toasts) => {
  expect(await ask(answer)).toBe(outcome);
  const calls = declined === undefined ? [] : [[expect.objectContaining({ body: { userId: 'A1', hubId: '77', requestNumber: 7, declined } })]];
  expect(sdk.updateAccessRequestAjax.mock.calls).toEqual(calls);
  expect(told().toasts).toEqual(toasts);
});

it('never declines because allowing failed', async () => {
  sdk.updateAccessRequestAjax.mockRejectedValue(new HttpFailure('Refused with 403', 403, { message: 'Forbidden' }));
  expect(await ask('Yes')).toBe('open');
  expect(sdk.updateAccessRequestAjax.mock.calls.map(([{ body }]) => body.declined)).toEqual([false]);
  expect(told().toasts).toEqual([expect.stringContaining('permission')]);
});

it('says that somebody else was faster: before the question, or while it is open', async () => {
  sdk.updateAccessRequestAjax.mockRejectedValue(new HttpFailure('Refused with 404', 404));
  sdk.getHubInfo.mockResolvedValueOnce(request).mockResolvedValue(undefined);
  expect(await ask('Yes')).toBe('handled');
  expect(await service.ask()).toBe('handled');
  expect(told().toasts).toEqual(['Request handled already', 'Request handled already']);
});

it.each([
  [8, '8 hours', 'has requested access to the hub settings for 8 hours. Do you allow?'],
  [0, 'Permanent', 'has requested permanent access to the hub. Do you allow?'],
])('tells who asks and for how long: %s', async (accessTimeHours, short, question) => {
  sdk.getHubInfo.mockResolvedValue({ ...request, accessTimeHours });
  expect(await service.waiting()).toBe(`Even <b>Dahl</b> (even@example.com) · ${short}`);
  const outcome = service.ask();
  const message = await appear(document.body, 'ion-alert .alert-message');
  expect(message.textContent).toBe(`Even <b>Dahl</b> (even@example.com) ${question}`);
  await click(document.body, 'ion-alert button', 'No');
  await outcome;
});
