import { TestBed } from '@angular/core/testing';
import { frame } from '#testing/page';
import { Documents } from '#platform/documents';
import { InvitationService } from './invitation.service.ts';
import type { SystemRecord, SystemUserEntry } from './records.ts';

it('adds a member once, though the backend’s SDK repeats a change whose answer was lost', async () => {
  const anna: SystemUserEntry = { email: 'anna@example.com', partitions: [1, 2], userSlot: 0 };
  let system: SystemRecord = { id: 'cabin', serialNumber: 'C4B1N0', contractState: 'Accepted', users: [anna] };
  const change = async (_collection: string, _id: string, edit: (current: SystemRecord) => SystemRecord | undefined) => {
    for (let tries = 0; tries < 2; tries++) system = structuredClone(edit(system) ?? system);
  };
  TestBed.configureTestingModule({ providers: [...frame(), { provide: Documents, useValue: { change } }] });
  const guest: SystemUserEntry = { email: 'kari@example.com', partitions: [1, 2], userSlot: 1 };
  await TestBed.inject(InvitationService).addMember('cabin', guest);
  expect(system.users).toEqual([anna, guest]);
});
