/*
 * Checks orders and settings for the areas of a panel and runs their exit delays. An order passes
 * the checks in areaAnswers and then goes to Arming, which sets area.state at once or puts it in
 * progress and lets a timer finish it. Replies are built from the same Area objects that the
 * timers change. Arming also keys its countdowns by these objects, so an area must be changed in
 * place and not replaced.
 */
import type { Answers, Request } from '../table.ts';
import { confirmingUser, forPanel, orderingUser, reach, Refusal, type Access } from './access.ts';
import { find, listOf } from './lists.ts';
import { ALWAYS_ACTIVE, armingOf, type Area, type CrowState, type Panel, type PanelUser, type Timer } from './state.ts';

/** Milliseconds that a panel takes to count one second of its exit delay. */
export const SECOND = 1500;
const NO_RIGHT = 'You have no right to do this.';

/** Arms after the exit delay; orders in between call it off. */
export class Arming {
  readonly #clock: Timer;
  /**
   * Holds, by area, the function that the clock returned for its countdown; calling it stops the
   * countdown.
   */
  readonly #pending = new Map<Area, () => void>();

  constructor(clock: Timer) {
    this.#clock = clock;
  }

  order(area: Area, order: 'arm' | 'stay' | 'disarm'): void {
    const target = order === 'arm' ? 'armed' : order === 'stay' ? 'stay' : 'disarmed';
    if (armingOf(area.state) === target) return;
    // Without this, the countdown of an earlier order would still run out and arm an area that was
    // disarmed meanwhile.
    this.#forget(area);
    if (order === 'disarm') area.state = 'disarmed';
    else this.#leave(area, order);
  }

  /** Areas that were set to "… in progress" from outside go on by themselves. */
  goOn(panels: Record<string, Panel>): void {
    for (const area of Object.values(panels).flatMap(panel => Object.values(panel.areas))) {
      // A state without progress was set for good, so a leftover countdown must not overwrite it.
      // An area in progress without a countdown gets its full delay from now on.
      if (!area.state.includes('progress')) this.#forget(area);
      else if (!this.#pending.has(area)) this.#leave(area, area.state.includes('stay') ? 'stay' : 'arm');
    }
  }

  #leave(area: Area, order: 'arm' | 'stay'): void {
    const delay = order === 'stay' ? area.stay_exit_delay : area.exit_delay;
    const finish = () => {
      this.#pending.delete(area);
      area.state = order === 'stay' ? 'stay_armed' : 'armed';
    };
    // A delay of 0 arms at once, with no state in progress and no timer. A delay of 4 becomes 4 *
    // 1500 = 6000 ms.
    if (!delay) return finish();
    area.state = order === 'stay' ? 'stay arm in progress' : 'arm in progress';
    this.#pending.set(area, this.#clock.after(delay * SECOND, finish));
  }

  #forget(area: Area): void {
    this.#pending.get(area)?.();
    this.#pending.delete(area);
  }
}

export function areaAnswers(state: CrowState, arming: Arming): Answers {
  const order = forPanel(state, (access, request) => {
    const area = find(access.panel.areas, request.place['output_id']);
    const id = Number(request.place['output_id']);
    const { state: wanted, force } = (request.body ?? {}) as { state?: string; force?: boolean };
    if (wanted !== 'arm' && wanted !== 'stay' && wanted !== 'disarm') throw new Refusal(400, { state: ['This is not a valid choice.'] });
    reach(access);
    if (!mayOrder(orderingUser(access), id, wanted, area)) throw new Refusal(406, NO_RIGHT);
    // Open zones don't hold up a disarm, and only a literal true in force skips the check.
    const open = wanted === 'disarm' || force === true ? undefined : openZone(access.panel, id);
    if (open) throw new Refusal(409, `${open} is open.`);
    arming.order(area, wanted);
    return { body: areaRecord(access, id) };
  });
  return {
    getAreas: forPanel(state, access => {
      orderingUser(access);
      return { body: listOf(access.panel.areas).map(({ id }) => areaRecord(access, id)) };
    }),
    getAreasById: forPanel(state, (access, request) => {
      orderingUser(access);
      find(access.panel.areas, request.place['output_id']);
      return { body: areaRecord(access, Number(request.place['output_id'])) };
    }),
    ArmCrow: order,
    StayCrow: order,
    DisarmCrow: order,
    ChangeAreaConfigurationCrow: forPanel(state, (access, request) => {
      const area = find(access.panel.areas, request.place['output_id']);
      reach(access);
      confirmingUser(access, request);
      // settingsIn throws before anything is assigned, so a refused body leaves the area as it
      // was.
      Object.assign(area, settingsIn(request, area));
      return { body: areaRecord(access, Number(request.place['output_id'])) };
    }),
  };
}

export function mayOrder(user: PanelUser, id: number, order: 'arm' | 'stay' | 'disarm', area: Area): boolean {
  // Disarming takes the right disarm_stay while armingOf gives 'stay', and the right disarm
  // otherwise.
  return user.areas.includes(id) && user[order === 'disarm' && armingOf(area.state) === 'stay' ? 'disarm_stay' : order];
}

/** An order without force is refused while a zone of the area is open. */
const openZone = ({ zones }: Panel, area: number): string | undefined =>
  Object.values(zones).find(({ state, bypass, areas }) => state && !bypass && areas?.includes(area))?.name;

function areaRecord({ panel }: Access, id: number): Area & { id: number } {
  const area = panel.areas[id]!;
  // Worked out for each reply and not stored, so this part of the alarm ends once the zone closes
  // or is bypassed.
  const isAlarm = Object.values(panel.zones).some(({ type, state, bypass, areas }) => ALWAYS_ACTIVE.includes(type) && state && !bypass && areas?.includes(id));
  return { id, ...area, zone24H_alarm: area.zone24H_alarm || isAlarm };
}

function settingsIn(request: Request, { name, exit_delay, stay_exit_delay }: Area): Partial<Area> {
  // Current values fill in what the body omits, and the return picks three fields, so a body can't
  // set the state. A delay of 0 passes; -1, 1.5 and the text "30" are refused.
  const settings = { name, exit_delay, stay_exit_delay, ...(request.body as Partial<Area>) };
  for (const delay of ['exit_delay', 'stay_exit_delay'] as const) {
    if (!Number.isInteger(settings[delay]) || settings[delay] < 0) throw new Refusal(400, { [delay]: ['A valid number of seconds is required.'] });
  }
  if (!settings.name) throw new Refusal(400, { name: ['This field may not be blank.'] });
  return { name: settings.name, exit_delay: settings.exit_delay, stay_exit_delay: settings.stay_exit_delay };
}
