import { TestBed } from '@angular/core/testing';
import { Documents } from '#platform/network/documents';
import { Store } from '#platform/store';
import type { SystemRecord, SystemUserEntry } from '#core/records/records';
import { BackOffice } from '#testing/back-office';
import { frame } from '#testing/page';
import { InvitationService, type WhichMember } from './invitation.service.ts';

it('adds a member once, though the backend’s SDK repeats a change whose answer was lost', async () => {
  const anna: SystemUserEntry = { email: 'anna@example.com', partitions: [1, 2], userSlot: 0 };
  let system: SystemRecord = { id: 'cabin', serialNumber: 'C4B1N0', contractState: 'Accepted', users: [anna] };
  const change = async (_collection: string, _id: string, edit: (current: SystemRecord) => SystemRecord | undefined) => {
    for (let tries = 0; tries < 2; tries++) system = structuredClone(edit(system) ?? system);
  };
  TestBed.configureTestingModule({ providers: [...frame(), { provide: Documents, useValue: { change } }] });
  const guest: SystemUserEntry = { email: 'kari@example.com', partitions: [1, 2], userSlot: 1 };
  await TestBed.inject(InvitationService).addMember('cabin', guest, { userSlot: 1 });
  expect(system.users).toEqual([anna, guest]);
});

describe('a record that others change, too', () => {
  const anna: SystemUserEntry = { email: 'anna@example.com', owner: true, userCode: '1111', crowId: 1 };
  const jonas: SystemUserEntry = { email: 'Jonas@example.com', userCode: '2222', crowId: 2, ajaxUID: 'j', userSlot: 1 };
  const kari: SystemUserEntry = { email: 'kari@example.com', userCode: '3333', crowId: 3, ajaxUID: '', userSlot: null };
  let office: BackOffice;
  let service: InvitationService;

  beforeEach(() => {
    const activeUsers = [anna, jonas, kari].map(({ email }) => email.toLowerCase());
    office = new BackOffice({ users: [anna, jonas, kari], activeUsers, cUserEmail: anna.email, cUserCode: '1111' });
    TestBed.configureTestingModule({ providers: [...frame(), office.provider] });
    service = TestBed.inject(InvitationService);
  });

  it.each<[WhichMember, SystemUserEntry[]]>([
    [{ email: 'jonas@EXAMPLE.com' }, [jonas]],
    [{ crowId: '2' }, [jonas]],
    [{ ajaxUID: 'j' }, [jonas]],
    [{ userSlot: 1 }, [jonas]],
    [{ ajaxUID: '' }, []],
    [{ userSlot: 0 }, []],
  ])('who is removed can neither enter nor read any more: %o', async (who, removed) => {
    expect(await service.removeMember('home', who)).toEqual(removed);
    const left = [anna, jonas, kari].filter(entry => !removed.includes(entry));
    expect(office.system.value).toMatchObject({ users: left, activeUsers: left.map(({ email }) => email.toLowerCase()) });
  });

  it('who joins in the place of somebody that the panel has removed is alone there', async () => {
    const per: SystemUserEntry = { email: 'per@example.com', userCode: '4444', crowId: 2 };
    await service.addMember('home', per, { crowId: 2 });
    expect(office.system.value).toMatchObject({ users: [anna, kari, per], activeUsers: [anna.email, kari.email] });
    const nora: SystemUserEntry = { email: 'nora@example.com', userSlot: null };
    await service.addMember('home', nora, { userSlot: null });
    expect(office.users).toEqual([anna, kari, per, nora]);
  });

  it('who is removed does not come back with an invitation that was broken off', async () => {
    const store = TestBed.inject(Store);
    await store.set('unsettledMembers', [{ by: 'anna', systemId: 'home', member: jonas }]);
    await service.removeMember('home', { crowId: 3 });
    expect(await store.get('unsettledMembers')).toMatchObject([{ member: jonas }]);
    await service.removeMember('home', { crowId: 2 });
    expect(await store.get('unsettledMembers')).toBeNull();
  });

  it('keeps a new code where it is read, the customer’s in both places', async () => {
    await service.keepUserCode('home', { crowId: 2 }, '2468');
    expect(office.system.value).toMatchObject({ cUserCode: '1111', users: [anna, { ...jonas, userCode: '2468' }, kari] });
    await service.keepUserCode('home', { email: anna.email }, '1357');
    expect(office.system.value).toMatchObject({ cUserCode: '1357', users: [{ ...anna, userCode: '1357' }, {}, {}] });
  });
});
