import { Component, booleanAttribute, computed, inject, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import type { IconName } from '#ui/pictures/icons';
import { isAsleep, nameOf, type ZwaveDeviceEntry } from './zwave-devices.ts';

interface Look {
  icon: IconName;
  /** Classes of the tile. A filled one means on, unlocked, open or an alarm. */
  classes: string;
}

const CONDITIONS: Record<string, TextKey> = { 1: 'COND_1', 2: 'COND_2', 3: 'COND_3' };

/** A Z-Wave device in a list of `.tiles`, as the switch that it is. What else lies on the tile stands inside. */
@Component({
  selector: 'li[appZwaveTile]',
  template: `
    <button
      type="button"
      class="tile"
      [class]="look().classes"
      [disabled]="!device().type"
      [attr.aria-busy]="isBusy()"
      [attr.aria-disabled]="isWaiting()"
      (click)="toggled.emit()"
    >
      <span class="row-icon" [class.busy]="isBusy()"><ion-icon [name]="look().icon" aria-hidden="true" /></span>
      <strong>{{ name() }}</strong>
      @if (state()) {
        <b>{{ state() }}</b>
      }
      @if (details()) {
        <small>{{ details() }}</small>
      }
    </button>
    <ng-content />
  `,
  imports: [IonIcon],
})
export class ZwaveTileComponent {
  private readonly tp = inject(TranslatePipe);

  readonly device = input.required<ZwaveDeviceEntry>({ alias: 'appZwaveTile' });
  /** Its command is under way. */
  readonly isBusy = input(false);
  /** The command of any device is under way: no tile takes a tap. */
  readonly isWaiting = input(false);
  /** For lists with other things of the home: a lock also says that it is a door, and small print shows only when something needs care. */
  readonly isShort = input(false, { transform: booleanAttribute });
  readonly toggled = output();

  protected readonly name = computed(() => nameOf(this.device()));
  protected readonly look = computed(() => lookOf(this.device()));
  protected readonly state = computed(() => {
    const { type, state } = this.device();
    if (isAsleep(this.device())) return this.text('DEVICE_NOT_RESPONDING');
    if (type === 'SWITCH_BINARY') return this.text(state ? 'ON' : 'OFF');
    return type === 'DOOR_LOCK' ? this.lock() : '';
  });
  /** The state of a lock. By it people see what a tap will do, also while the lock doesn't respond. */
  private readonly lock = computed(() => {
    const { state, cond = '' } = this.device();
    if (cond === '0') return `${this.text('ALARM')}!`;
    const isLocked = state === false;
    const condition = cond === '1' && !isLocked ? undefined : CONDITIONS[cond]; // the door's own word doesn't prove that the lock is locked
    if (condition) return `${this.isShort() ? `${this.text('DOOR')} ` : ''}${this.text(condition)}`;
    return state === undefined ? '' : this.text(isLocked ? 'LOCKED' : 'UNLOCKED');
  });
  protected readonly details = computed(() => {
    const { type, state } = this.device();
    const isGuess = type === 'DOOR_LOCK' && state !== undefined && isAsleep(this.device());
    return [isGuess && `${this.text('LAST_KNOWN')} ${this.lock()}`, this.supply()].filter(Boolean).join(' · ');
  });
  private readonly supply = computed(() => {
    const { state, readings, battery } = this.device();
    if (battery === '255') return this.text('LOW_BATTERY');
    if (this.isShort()) return '';
    if (state && readings.length) return readings.join(' ');
    if (battery) return `${battery}%`;
    return battery === '' ? this.text('NO_BATTERY_INFO') : '';
  });

  private text(key: TextKey): string {
    return this.tp.transform(key);
  }
}

function lookOf(device: ZwaveDeviceEntry): Look {
  const { type, icon, state, cond } = device;
  if (isAsleep(device)) return { icon, classes: 'silent' };
  if (type !== 'DOOR_LOCK') return { icon, classes: type && state ? 'on is-disarmed' : '' };
  if (cond === '2') return { icon: 'lock-open', classes: 'on is-warning' };
  const lock = state === undefined ? icon : state ? 'lock-open' : 'lock-closed';
  if (cond === '0') return { icon: lock, classes: 'on is-armed' };
  return { icon: lock, classes: state === undefined ? '' : state ? 'on is-disarmed' : 'is-armed' };
}
