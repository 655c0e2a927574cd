import { signal } from '@angular/core';
import { enterPage } from '#testing/page';
import { AssistanceService } from './assistance.service.ts';
import { GeolocationService } from './geolocation.service.ts';
import { Outbox } from './outbox.ts';
import { OwnCallComponent } from './own-call.component.ts';

it.each([
  ['', '', 'Nobody has answered yet'],
  ['jonas@a', 'Jonas', 'Jonas has answered your call'],
  ['jonas@a', '', 'jonas@a has answered your call'],
])('tells who has answered, also when they have no name: %s %s', async (performerEmail, performerName, text) => {
  const none = signal(undefined);
  const session = { roomId: 'group', started: '2026-05-01T08:00:00.000Z', performerEmail, performerName };
  const page = await enterPage(OwnCallComponent, {
    providers: [
      { provide: AssistanceService, useValue: { call: signal({ step: 'out', session }), mySessionActive: signal(true) } },
      { provide: GeolocationService, useValue: { failure: none, isUnsent: none, isLimited: none } },
      { provide: Outbox, useValue: { unsent: signal([]), missing: none } },
    ],
  });
  expect(page.querySelector('b')!.textContent.trim()).toBe(text);
});
