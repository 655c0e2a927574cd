import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { say } from '#core/texts/wording';
import { ChoiceComponent } from '#ui/controls/choice.component';
import { NumberComponent } from '#ui/controls/number.component';
import { SwitchComponent } from '#ui/controls/switch.component';
import { TextComponent } from '#ui/controls/text.component';
import type { AjaxDevice } from '#panel/hub/hub-records';
import { valueAt } from './record-path.ts';
import type { Places, SavedSetting } from './setting.ts';

/** One setting of a device, as its kind is drawn. */
@Component({
  selector: 'app-setting',
  template: `
    @let row = setting();
    @switch (row.kind) {
      @case ('switch') {
        <app-switch [value]="value() === true" [command]="command">{{ label() }}</app-switch>
      }
      @case ('choice') {
        <app-choice [label]="label()" [choices]="choices()" [value]="text()" [command]="command" />
      }
      @case ('number') {
        <app-number [label]="label()" [min]="row.min" [max]="row.max" [outside]="row.outside | tp" [value]="number()" [command]="command" />
      }
      @case ('slider') {
        <app-number slider [label]="label()" [min]="row.min" [max]="row.max" [value]="number()" [command]="command" />
      }
      @case ('text') {
        <app-text [label]="label()" [longest]="row.longest" [outside]="row.outside | tp" [value]="text() ?? ''" [command]="command" />
      }
      @case ('code') {
        <app-text code [label]="label()" [command]="command" />
      }
    }
  `,
  styles: `
    :host {
      display: block;
      width: 100%;
    }
  `,
  imports: [ChoiceComponent, NumberComponent, SwitchComponent, TextComponent, TranslatePipe],
})
export class SettingComponent {
  private readonly tp = inject(TranslatePipe);

  readonly setting = input.required<SavedSetting>();
  readonly device = input.required<AjaxDevice>();
  readonly places = input.required<Places>();
  /** Rejects when it has failed. The control tells that, unless the user knows already. */
  readonly save = input.required<(setting: SavedSetting, wanted: unknown) => Promise<unknown>>();

  protected readonly label = computed(() => say(this.tp, this.setting().label));
  protected readonly value = computed(() => {
    const { key, read } = this.setting();
    const stored = valueAt(this.device(), key);
    return read ? read(stored) : stored;
  });
  /** Choices are stored as texts, and come as numbers from the cloud. */
  protected readonly text = computed(() => (typeof this.value() === 'string' || typeof this.value() === 'number' ? String(this.value()) : null));
  protected readonly number = computed(() => (this.text() === null ? null : Number(this.text())));
  protected readonly choices = computed(() => {
    const setting = this.setting();
    const options = setting.kind === 'choice' ? setting.options(this.device(), this.places()) : [];
    return options.map(([value, text]) => ({ value, text: say(this.tp, text) }));
  });

  protected readonly command = (wanted: unknown): Promise<unknown> => this.save()(this.setting(), wanted);
}
