import { isNightModeOn, stateOfCrow, stateOfGroup, stateOfHub, stateOfTyco, type ArmState } from './arm-state.ts';

type Rows = [words: string, state: ArmState | undefined][];

describe('arming state', () => {
  it.each<Rows[number]>([
    ['disarmed', 'disarmed'],
    ['arm', 'armed'],
    ['armed', 'armed'],
    ['arm in progress', 'armed'],
    ['stay_armed', 'stay'],
    ['stay arm in progress', 'stay'],
    ['triggered', undefined],
  ])('of a Crow area: %s', (state, expected) => expect(stateOfCrow({ state, panic_alarm: false })).toBe(expected));

  it.each([true, null, undefined])('of a Crow area is panic unless that is denied: %s', panic_alarm =>
    expect(stateOfCrow({ state: 'disarmed', panic_alarm })).toBe('panic'),
  );

  it.each<Rows[number]>([
    ['DISARM', 'disarmed'],
    ['AWAY', 'armed'],
    ['EXITDELAY_AWAY', 'armed'],
    ['ENTRYDELAY', 'armed'],
    ['HOME', 'stay'],
    ['EXITDELAY_HOME', 'stay'],
    ['TEST', undefined],
  ])('of a PowerManage partition: %s', (state, expected) => expect(stateOfTyco(state)).toBe(expected));

  it.each<Rows[number]>([
    ['DISARMED', 'disarmed'],
    ['ARMED', 'armed'],
    ['NIGHT_MODE', 'stay'],
    ['DISARMED_NIGHT_MODE_OFF', 'disarmed'],
    ['DISARMED_NIGHT_MODE_ON', 'stay'],
    ['FIRMWARE_UPDATE', undefined],
  ])('of a hub without groups: %s', (state, expected) => expect(stateOfHub(state)).toBe(expected));

  it.each<[group: string, hub: string, ArmState | undefined]>([
    ['ARMED', 'PARTIALLY_ARMED_NIGHT_MODE_OFF', 'armed'],
    ['DISARMED', 'PARTIALLY_ARMED_NIGHT_MODE_OFF', 'disarmed'],
    ['NIGHT_MODE', 'PARTIALLY_ARMED_NIGHT_MODE_OFF', 'stay'],
    ['', 'DISARMED_NIGHT_MODE_OFF', 'disarmed'],
    ['', 'PARTIALLY_ARMED_NIGHT_MODE_OFF', undefined],
  ])('of a group: "%s" of a hub that is %s', (group, hub, expected) => expect(stateOfGroup(group, hub)).toBe(expected));

  it.each([
    ['DISARMED_NIGHT_MODE_ON', true],
    ['PARTIALLY_ARMED_NIGHT_MODE_ON', true],
    ['NIGHT_MODE', true],
    ['DISARMED_NIGHT_MODE_OFF', false],
    ['ARMED', false],
  ])('night mode of a hub with groups: %s', (hub, expected) => expect(isNightModeOn(hub)).toBe(expected));
});
