import { Component, computed, inject, input, linkedSignal, untracked, type WritableSignal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { whileThere } from '#core/changing/while-there';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { NumberComponent } from '#ui/controls/number.component';
import { SwitchComponent } from '#ui/controls/switch.component';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { ColorWheelComponent } from './color-wheel.component.ts';
import { ColorpickerComponent } from './colorpicker.component.ts';
import type { NexaHome } from './nexa-home.ts';
import type { NexaNode } from './nexa-records.ts';
import { colorOf, flagOf, has, levelOf } from './node-state.ts';

/** Switches, dims and colours one light. What was sent stands until the bridge reports how the light is. */
@Component({
  selector: 'app-control-node',
  template: `
    <app-modal-frame [heading]="now().name">
      <div class="settings">
        <ion-item lines="none"
          ><app-switch [value]="isOn() ?? !!level()" [command]="setBinary">{{ 'OFF_ON' | tp }}</app-switch></ion-item
        >
        <ion-item lines="none"
          ><app-number slider unit="%" [min]="0" [max]="100" [label]="'ADJUST_LEVEL' | tp" [value]="level()" [command]="setLevel"
        /></ion-item>
        @if (has(now(), 'color')) {
          <div class="fields">
            <div>{{ 'ADJUST_COLOR' | tp }}</div>
            <app-color-wheel [value]="color()" [command]="setColor" />
            <colorpicker [color]="marked() ?? ''" [colors]="colors" (colorChange)="choose($event)" />
          </div>
        }
      </div>
    </app-modal-frame>
  `,
  imports: [ColorWheelComponent, ColorpickerComponent, IonItem, ModalFrameComponent, NumberComponent, SwitchComponent, TranslatePipe],
})
export class ControlNodeComponent {
  readonly own = ownModal<'DELETED'>();
  private readonly logger = inject(LoggerService);

  readonly home = input.required<NexaHome>();
  readonly node = input.required<NexaNode>();

  protected readonly has = has;
  protected readonly colors = ['#FFFFFF', '#FF0000', '#FF40E2', '#FFBF00', '#0048FF', '#00FF0D'];
  /** The light as the bridge reported it last, with what was ordered since. */
  protected readonly now = linkedSignal<NexaNode | undefined, NexaNode>({
    source: () =>
      this.home()
        .nodes()
        ?.find(({ id }) => id === this.node().id),
    computation: (found, before) => found ?? before?.value ?? this.node(),
  });
  protected readonly isOn = this.reported('switchBinary', node => flagOf(node, 'switchBinary'));
  protected readonly level = this.reported('switchLevel', levelOf);
  protected readonly color = this.reported('color', colorOf);
  private readonly whileThere = whileThere(
    this.own,
    () => this.home().edits.hasNode(this.node().id),
    () => 'DELETED' as const,
  );
  /** The colour that is marked below the wheel: at first the light's own, then the one that was tapped last. */
  protected readonly marked = linkedSignal(() => colorOf(this.node()));

  protected readonly setBinary = (isOn: boolean) => this.send('switchBinary', isOn, this.isOn, isOn);
  protected readonly setLevel = (level: number) => this.send('switchLevel', level / 100, this.level, level);
  protected readonly setColor = (color: string) => this.send('color', color, this.color, color);

  private reported<T>(capability: string, of: (node: NexaNode) => T): WritableSignal<T> {
    const report = computed(() => JSON.stringify(this.now().lastEvents[capability]));
    return linkedSignal<string, T>({ source: report, computation: () => untracked(() => of(this.now())) });
  }

  protected async choose(color: string): Promise<void> {
    const before = this.marked();
    this.marked.set(color);
    await this.setColor(color).catch(() => this.marked.set(before)); // `send` has told people
  }

  private async send<T>(capability: string, value: boolean | number | string, state: WritableSignal<T>, wanted: T): Promise<void> {
    try {
      await this.whileThere(() => this.home().control(this.now(), capability, value));
      state.set(wanted);
    } catch (error) {
      if (!this.logger.isTold(error)) void this.logger.handleError(error, true);
      this.logger.markTold(error);
      throw error;
    }
  }
}
