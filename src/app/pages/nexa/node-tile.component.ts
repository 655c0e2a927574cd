import { Component, computed, inject, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { degrees } from '#core/texts/quantity';
import { shownTime } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { IconName } from '#ui/pictures/icons';
import type { NexaNode } from './nexa-records.ts';
import { flagOf, has, stateOf, type NodeState } from './node-state.ts';

interface Look {
  /** Missing: the reading stands in its place. */
  icon?: IconName;
  /** The class "on" fills the tile: the device is on, or something is wrong. */
  classes?: string;
  /** The colour of its light. */
  light?: string;
}

/** `from`: the lowest charge, in per cent. */
const BATTERIES = [
  { from: 50, icon: 'battery-full-outline', color: 'success' },
  { from: 16, icon: 'battery-half-outline', color: 'warning' },
  { from: -Infinity, icon: 'battery-dead-outline', color: 'danger' },
] as const;

/** Whether a tap on the device does anything. */
const canBeCommanded = (node: NexaNode): boolean => ['switchLevel', 'switchBinary', 'doorLockMode'].some(capability => has(node, capability));

/** A device of the bridge in a list of `.tiles`. */
@Component({
  selector: 'li[appNodeTile]',
  template: `
    <button
      type="button"
      class="tile"
      [class]="look().classes"
      [style.--light]="look().light"
      [disabled]="!canBeCommanded(node())"
      [attr.aria-busy]="isBusy()"
      (click)="tapped.emit()"
    >
      @if (look().icon || isBusy()) {
        <span class="row-icon" [class.busy]="isBusy()"><ion-icon [name]="look().icon" aria-hidden="true" /></span>
      } @else {
        <span class="reading">{{ text() }}</span>
      }
      @if (state().power || battery()) {
        <span class="marks">
          @if (state().power) {
            {{ state().power }} W
          }
          @if (battery(); as battery) {
            {{ state().batteryValue }}%<ion-icon [name]="battery.icon" [color]="battery.color" [attr.aria-label]="'BATTERY' | tp" />
          }
        </span>
      }
      <strong>{{ node().name }}</strong>
      @if (look().icon) {
        <b>{{ text() }}</b>
      }
      @if (time()) {
        <small>{{ time() }}</small>
      }
    </button>
  `,
  styles: `
    /* On a small phone a reading has a line to itself: a word must not break. */
    @container (max-width: 9.5rem) {
      .reading {
        grid-column: 1 / -1;
      }
      .reading + .marks {
        grid-column: 1 / -1;
        height: auto;
      }
    }
  `,
  imports: [IonIcon, TranslatePipe],
})
export class NodeTileComponent {
  private readonly tp = inject(TranslatePipe);

  readonly node = input.required<NexaNode>({ alias: 'appNodeTile' });
  /** Its command is under way. */
  readonly isBusy = input(false);
  readonly tapped = output();

  protected readonly canBeCommanded = canBeCommanded;
  protected readonly state = computed(() => stateOf(this.node()));
  protected readonly look = computed(() => lookOf(this.node(), this.state()));
  protected readonly battery = computed(() => {
    const { batteryValue } = this.state();
    return batteryValue ? BATTERIES.find(({ from }) => batteryValue >= from) : undefined;
  });
  protected readonly time = computed(() => {
    const { lastEventTime } = this.state();
    return lastEventTime && shownTime(lastEventTime, 'MM/dd HH:mm');
  });
  protected readonly text = computed(() => {
    const { value, switchLevelValue: level } = this.state();
    if (level !== undefined && (value !== false || !level)) return `${level} %`;
    if (typeof value === 'number') return degrees(value);
    if (typeof value === 'boolean') return this.tp.transform(value ? 'ON' : 'OFF');
    const text = value ? this.tp.transform(value) : '';
    return value === 'ON' || value === 'OFF' ? text.toUpperCase() : text;
  });
}

function lookOf(node: NexaNode, { value, switchLevelValue: level, color, icon, iconColor }: NodeState): Look {
  if (value === 'WATER_DETECTED_UPPERCASE') return { icon: 'water', classes: 'on is-armed' };
  const isOn = flagOf(node, 'switchBinary') ?? !!level; // a heater that is on may show degrees
  if (icon === 'bulb' || color)
    return { icon: icon ?? 'bulb', ...(isOn && { classes: 'on lit', light: color ?? `var(--ion-color-${iconColor ?? 'warning'})` }) };
  if (icon) return { icon, ...(isOn && { classes: 'on is-disarmed' }) };
  if (has(node, 'switchLevel') || has(node, 'switchBinary')) return { icon: 'options', ...(isOn && { classes: 'on is-disarmed' }) };
  if (has(node, 'doorLockMode')) {
    const isClosed = flagOf(node, 'notificationContact');
    return { icon: isClosed === undefined ? 'key' : isClosed ? 'lock-closed' : 'lock-open' };
  }
  if (has(node, 'notificationMotion')) return { icon: 'walk' };
  if (has(node, 'notificationWater')) return { icon: 'water' };
  return {};
}
