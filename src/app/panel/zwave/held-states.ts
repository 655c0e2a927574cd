import { signal } from '@angular/core';
import { isAsleep, type ZwaveDeviceEntry } from './zwave-devices.ts';
import type { NodeId } from './zwave-data.service.ts';

/** Milliseconds for which an older reading may still arrive after a command. */
const HOLD = 15_000;

interface Held {
  /** The state that was commanded, and that the device has confirmed. */
  state: boolean;
  /** What the device had reported before the command. */
  before: ZwaveDeviceEntry;
  /** The device has reported since the command. */
  hasReported: boolean;
  isOver: boolean;
  timer: ReturnType<typeof setTimeout>;
}

/**
 * Shows what devices have done by command, while the backend's mirror may still tell the state before. Once that time is over, a newer
 * report of the device counts again.
 */
export class HeldStates {
  private readonly held = signal<ReadonlyMap<NodeId, Held>>(new Map());

  hold(before: ZwaveDeviceEntry, now: ZwaveDeviceEntry | undefined, state: boolean): void {
    const id = before.device_id;
    clearTimeout(this.held().get(id)?.timer);
    const timer = setTimeout(() => this.end(id), HOLD);
    this.set(id, { state, before, hasReported: !!now && isNewer(now, before), isOver: false, timer });
  }

  /** To be called with each new reading. */
  compare(devices: readonly ZwaveDeviceEntry[]): void {
    for (const device of devices) {
      const held = this.held().get(device.device_id);
      if (!held || !isNewer(device, held.before)) continue;
      this.set(device.device_id, held.isOver ? undefined : { ...held, hasReported: true });
    }
  }

  shown(device: ZwaveDeviceEntry): ZwaveDeviceEntry {
    const held = this.held().get(device.device_id);
    if (!held) return device;
    const { state } = held;
    // The device answered the command, so it is awake. Of the lock's door it told nothing.
    if (!held.hasReported && isAsleep(device)) return { ...device, state, utime: '9999', ...(device.type === 'DOOR_LOCK' && { cond: '9' }) };
    const isClosed = device.cond === '1' || device.cond === '3';
    return { ...device, state, ...(isClosed && { cond: state ? '3' : '1' }) };
  }

  clear(): void {
    this.held().forEach(({ timer }) => clearTimeout(timer));
  }

  private end(id: NodeId): void {
    const held = this.held().get(id);
    if (held) this.set(id, held.hasReported ? undefined : { ...held, isOver: true });
  }

  private set(id: NodeId, held: Held | undefined): void {
    const all = new Map(this.held());
    if (held) all.set(id, held);
    else all.delete(id);
    this.held.set(all);
  }
}

const isNewer = (device: ZwaveDeviceEntry, before: ZwaveDeviceEntry) => device.utime !== before.utime || device.state !== before.state;
