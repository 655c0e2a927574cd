/*
 * Plays an inclusion or exclusion on a bridge as events at fixed delays, and changes the bridge's
 * nodes at the last step. `start` sets `bridge.run` and plans the steps at once if `joining` or
 * `leaving` already names a device; otherwise the run stays open until `pressed` plans them. The
 * cancel functions kept in `#pending` tie the methods together: `stop`, which `start` calls first,
 * uses them so that no step of an earlier run still fires.
 */
import type { Clock } from '../clock.ts';
import type { Bridge } from './state.ts';

/** Milliseconds from the start of a run. */
const FOUND = 3000;
const KNOWN = 5000;
const DONE = 7000;

type Tell = (event: object) => void;

/** Lets devices join or leave a bridge, step by step, until somebody stops it: it stays open when they don't. */
export class Runs {
  readonly #clock: Clock;
  readonly #pending = new Map<Bridge, (() => void)[]>();

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  start(bridge: Bridge, mode: 'include' | 'exclude', tell: Tell): void {
    // Has to come before the mode is set, because `stop` resets `run` to null.
    this.stop(bridge);
    bridge.run = mode;
    if (bridge.isSilent) return;
    tell({ name: 'controller', event: mode === 'include' ? 'addNodeStarted' : 'removeNodeStarted' });
    if (mode === 'include') this.#include(bridge, tell);
    else this.#exclude(bridge, tell);
  }

  stop(bridge: Bridge): void {
    this.#pending.get(bridge)?.forEach(cancel => cancel());
    this.#pending.delete(bridge);
    bridge.run = null;
  }

  /** Somebody has pressed the button of a device. */
  pressed(bridge: Bridge, tell: Tell): void {
    // The entry outlasts the last step, so further presses do nothing until `stop` or `start`
    // removes it.
    if (this.#pending.has(bridge) || bridge.isSilent) return;
    if (bridge.run === 'include') this.#include(bridge, tell);
    else if (bridge.run === 'exclude') this.#exclude(bridge, tell);
  }

  #include(bridge: Bridge, tell: Tell): void {
    if (!bridge.joining) return;
    // The id becomes the key in `nodes`; only the rest is spread into the new node.
    const { id: nodeId, ...device } = bridge.joining;
    this.#plan(bridge, [
      [FOUND, () => tell({ name: 'controller', event: 'addNodeFoundNew' })],
      [KNOWN, () => tell({ name: 'nodeManager', event: 'interviewStage', stage: 2, nodeId: Number(nodeId) })],
      [
        DONE,
        () => {
          bridge.nodes[nodeId] = { type: 'ZWave', roomId: '', hideInApp: false, tags: [], lastEvents: {}, ...device };
          bridge.joining = null;
          tell({ name: 'nodeManager', event: 'added', nodeId: Number(nodeId), type: 'ZWave' });
        },
      ],
    ]);
  }

  #exclude(bridge: Bridge, tell: Tell): void {
    const { leaving } = bridge;
    if (!leaving || !bridge.nodes[leaving]) return;
    this.#plan(bridge, [
      [FOUND, () => tell({ name: 'nodeManager', event: 'removed', nodeId: Number(leaving) })],
      [
        KNOWN,
        () => {
          delete bridge.nodes[leaving];
          bridge.leaving = null;
          tell({ name: 'controller', event: 'nodeRemoved' });
        },
      ],
    ]);
  }

  #plan(bridge: Bridge, steps: [number, () => void][]): void {
    // All delays count from this moment, not from the step before: the steps of an inclusion come
    // at 3, 5 and 7 seconds.
    this.#pending.set(
      bridge,
      steps.map(([after, run]) => this.#clock.after(after, run)),
    );
  }
}
