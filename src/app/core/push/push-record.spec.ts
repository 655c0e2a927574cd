import type { FcmTokenRecord } from '#core/records/records';
import { CAMERA_PUSH_GROUPS, PUSH_GROUPS, registered, type Found, type PushPanel } from './push-record.ts';

const [HOME, CABIN, FLAT] = ['001D94061A01', 'C4B1N0', '00F1A701'];
const panel = (id: string, type: PushPanel['type']): PushPanel => ({ id, name: `My-${id}`, type });
const none: FcmTokenRecord = { email: 'anna@example.com', tokens: [] };
const found: Found = {
  token: 'phone',
  crow: [panel(HOME, 'crow')],
  office: [panel(CABIN, 'tyco'), panel(FLAT, 'ajax')],
  homesOnRecord: [HOME],
  cameras: new Map([
    [HOME, ['door', 'yard']],
    [CABIN, []],
  ]),
};

it('begins with everything for each panel and camera', () => {
  expect(registered(none, [], found)).toEqual({
    panels: [HOME, CABIN, FLAT],
    panelNames: [`My-${HOME}`, `My-${CABIN}`, `My-${FLAT}`],
    homesOnRecord: [HOME],
    notifications: [
      { mac: HOME, groups: PUSH_GROUPS.crow },
      { mac: CABIN, groups: PUSH_GROUPS.tyco },
      { mac: FLAT, groups: PUSH_GROUPS.ajax },
    ],
    dahuaNotifications: [
      { mac: HOME, deviceId: 'door', groups: CAMERA_PUSH_GROUPS },
      { mac: HOME, deviceId: 'yard', groups: CAMERA_PUSH_GROUPS },
    ],
    tokens: ['phone'],
  });
});

describe('what somebody has chosen', () => {
  const record: FcmTokenRecord = {
    ...none,
    tokens: ['tablet', 'phone'],
    panels: [HOME, '001D94061A02', 'GONE'],
    panelNames: ['Home', 'Lake', 'Gone'],
    notifications: [
      { mac: 'GONE', groups: ['sia_events'] },
      { mac: HOME, groups: ['alarm'] },
    ],
    dahuaNotifications: [
      { mac: HOME, deviceId: 'yard', groups: [] },
      { mac: HOME, deviceId: 'gone', groups: [] },
      { mac: FLAT, deviceId: 'hall', groups: ['doorbell_call'] },
    ],
  };

  it('stays, and panels and cameras go that are surely gone', () => {
    const { panels, notifications, dahuaNotifications, tokens } = registered(record, [], found);
    expect(panels).toEqual([HOME, CABIN, FLAT]);
    expect(notifications?.slice(0, 2)).toEqual(record.notifications);
    expect(dahuaNotifications?.map(({ deviceId, groups }) => [deviceId, groups.length])).toEqual([
      ['door', 15],
      ['yard', 0],
      ['hall', 1],
    ]);
    expect(tokens).toEqual(['phone', 'tablet']);
  });

  it('stays with the panels of a cloud that doesn’t answer', () => {
    const { panels, panelNames, notifications } = registered(record, [], { ...found, crow: undefined });
    expect(panels).toEqual([HOME, '001D94061A02', CABIN, FLAT]);
    expect(panelNames?.slice(0, 2)).toEqual(['Home', 'Lake']);
    expect(notifications).toContainEqual({ mac: HOME, groups: ['alarm'] });
  });

  it('comes together from two records of the same person', () => {
    const double: FcmTokenRecord = {
      ...none,
      tokens: ['watch'],
      notifications: [
        { mac: HOME, groups: [] },
        { mac: FLAT, groups: ['user'] },
      ],
    };
    const { notifications, tokens } = registered(record, [double], found);
    expect(notifications).toEqual([...record.notifications!, { mac: FLAT, groups: ['user'] }, { mac: CABIN, groups: PUSH_GROUPS.tyco }]);
    expect(tokens).toEqual(['phone', 'tablet', 'watch']);
  });
});
