import { TestBed } from '@angular/core/testing';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { TranslateService } from '#core/texts/translate.service';
import { frame } from '#testing/page';
import hu from '../../../assets/i18n/hu.json';
import { CrowEventCodes, CrowEvents, fromCrow } from './crow-events.ts';
import { fromHub, HubEvents } from './hub-events.ts';
import type { PanelEvent } from './panel-event.ts';
import { fromTyco, TycoEvents } from './tyco-events.ts';

const look = ({ icon }: PanelEvent) => `${icon.name.replace(/-sharp$/, '')} ${icon.color}`;

describe('an event of a Crow panel', () => {
  const crow = (cid: number, text = 'House armed by Anna Berg') =>
    CrowEvents.parse({ results: [{ id: 9, cid, text, created: '2026-03-14T07:42:10+05:30' }] }).results.found.map(fromCrow)[0]!;

  it.each([
    ['armed', 3401, 'lock-closed danger'],
    ['disarmed', 1401, 'lock-open success'],
    ['stay armed', 3441, 'home quaternary'],
    ['burglary', 1130, 'alert danger'],
    ['fire', 1111, 'flame danger'],
    ['bypassed', CrowEventCodes.bypass, 'apps dark'],
    ['unknown', 4711, 'apps dark'],
  ])('has an icon: %s', (_, cid, expected) => expect(look(crow(cid))).toBe(expected));

  it('tells who armed, but of no other event', () => {
    expect([crow(3441), crow(1130, 'Burglar alarm: Terrace door')].map(({ actor }) => actor)).toEqual(['Anna Berg', undefined]);
  });

  it('happened when the cloud says', () => {
    expect(crow(3401).created.toISOString()).toBe('2026-03-14T02:12:10.000Z');
  });
});

describe('an event of a PowerManage panel', () => {
  const record = {
    event: 7,
    type_id: 89,
    label: 'DISARM',
    description: 'Disarmed',
    partitions: [1, 3],
    appointment: 'Anna Berg 2',
    datetime: '2026-03-14 07:42:10',
  };
  const tyco = (changes: object) => TycoEvents.parse([{ ...record, ...changes }]).found.map(event => fromTyco(event, 'Area'))[0]!;

  it('is shown with what happened, where and who did it', () => {
    expect(tyco({ video: false, zone: null })).toEqual({
      icon: { name: 'lock-open-sharp', color: 'success' },
      text: 'Disarmed ·  Area 1,3 · Anna Berg 2',
      created: new Date('2026-03-14T07:42:10Z'),
      actor: 'Anna Berg',
    });
  });

  it('names nobody when it is an alarm: there stands what raised it', () => {
    expect(tyco({ type_id: 3, label: 'ALARM', appointment: 'Bedroom window' }).actor).toBeUndefined();
  });

  it('is shown without what it does not say', () => {
    const event = tyco({ partitions: [], appointment: null, label: 'NONE' });
    expect([event.text, event.actor]).toEqual(['Disarmed', undefined]);
  });

  it.each([
    ['that cameras filmed', { type_id: 3, video: true, zone: 4 }, { video: true, event: 7, zone: 4, icon: { name: 'notifications-sharp', color: 'danger' } }],
    ['of an unknown kind', { type_id: 4711 }, { icon: { name: 'apps-sharp', color: 'dark' } }],
  ])('%s', (_, changes, expected) => expect(tyco(changes)).toMatchObject(expected));
});

describe("an event of a hub's log", () => {
  const record = { timestamp: 1773474130000, sourceObjectName: 'Hall', sourceObjectType: 'USER', sourceObjectId: 'A1', sourceRoomName: ' ' };
  const hub = (event: object, isLog = true) =>
    HubEvents.parse([{ ...record, ...event }]).found.map(parsed => fromHub(parsed, TestBed.inject(TranslatePipe), isLog))[0]!;

  beforeEach(() => TestBed.configureTestingModule({ providers: frame() }));

  it.each<[code: string, type: string | undefined, inLog: string, amongLatest?: string]>([
    ['M_22_01', 'SECURITY', 'lock-closed danger'],
    ['M_22_00', 'SECURITY', 'lock-open success'],
    ['M_43_2F', 'SECURITY', 'lock-open success'],
    ['M_0A_26', 'SECURITY', 'construct dark', 'apps dark'], // armed with malfunctions
    ['M_99_01', 'SECURITY', 'construct dark'],
    ['M_22_09', 'COMMON', 'key success'],
    ['M_22_0A', 'COMMON', 'information-circle secondary'], // allowed for good
    ['M_1E_24', 'MALFUNCTION', 'toggle success'],
    ['M_1E_23', 'COMMON', 'toggle danger'],
    ['M_0D_36', 'COMMON', 'information-circle secondary'],
    ['M_0D_36', 'ALARM', 'camera secondary', 'alert-circle danger'],
    ['M_0D_36', 'FUNCTION_RECOVERED', 'camera secondary', 'refresh-circle secondary'],
    ['M_01_20', 'ALARM', 'alert-circle warning'],
    ['M_01_20', 'SECURITY', 'construct dark', 'alert-circle warning'],
    ['M_0C_20', 'ALARM', 'radio-button-on danger'],
    ['M_0C_20', 'COMMON', 'information-circle secondary'],
    ['M_0C_20', undefined, 'apps dark'],
    ['M_99_01', 'ALARM', 'alert-circle danger'],
    ['m_22_01', 'ALARM', 'alert-circle danger'],
  ])('%s of type %s has an icon', (eventCode, eventType, inLog, amongLatest = inLog) => {
    expect([true, false].map(isLog => look(hub({ eventCode, eventType }, isLog)))).toEqual([inLog, amongLatest]);
  });

  it.each([
    ['MotionCam', 'camera danger'],
    ['MotionProtect', 'walk danger'],
    [undefined, 'walk danger'],
  ])('shows which kind of detector saw somebody: %s', (sourceObjectType, expected) => {
    expect(look(hub({ eventCode: 'M_02_20', eventType: 'ALARM', sourceObjectType }))).toBe(expected);
  });

  it.each([
    ['in a room', { eventCode: 'M_01_20', sourceRoomName: 'Kitchen' }, 'Hall · Opening detected · Kitchen'],
    ['in no room', { eventCode: 'M_01_20' }, 'Hall · Opening detected'],
    ['without a source', { eventCode: 'M_21_0B', sourceObjectName: null, sourceRoomName: null }, 'Hub is online again'],
    ['newer than the app', { eventCode: 'M_99_01', eventType: 'MALFUNCTION' }, 'Hall · Malfunction'],
  ])('has a text: %s', (_, event, expected) => expect(hub(event).text).toBe(expected));

  it('keeps its icon in another language', () => {
    TestBed.inject(TranslateService).translation.set(hu);
    const event = hub({ eventCode: 'M_22_01', eventType: 'SECURITY' });
    expect(event.text).not.toContain('armed');
    expect(look(event)).toBe('lock-closed danger');
  });

  it('holds the pictures that have arrived', () => {
    const photos = (...orderedResourceLinks: object[]) =>
      hub({ eventCode: 'M_0D_34', additionalData: { additionalDataType: 'PHOTOS_RESOURCE_DESCRIPTION', orderedResourceLinks } }).photos;
    const created = new Date(record.timestamp);
    expect(photos({ status: 'IN_PROGRESS', url: 'a' }, { status: 'READY', url: 'b' })).toEqual([{ url: 'b', created, zone_name: 'Hall' }]);
    expect(photos({ status: 'IN_PROGRESS' })).toEqual([]);
    expect(hub({ eventCode: 'M_0D_34', additionalData: { additionalDataType: 'OTHER' } }).photos).toBeUndefined();
  });
});
