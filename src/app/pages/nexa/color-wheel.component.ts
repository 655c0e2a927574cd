import { Component, DestroyRef, computed, inject, input, linkedSignal } from '@angular/core';
import { IonRange } from '@ionic/angular/ion-range';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { savedAtOnce } from '#ui/controls/saved-at-once';
import { colorAt, colorOfWarmth, hueOf } from './colors.ts';

/** Milliseconds after the last key until the colour is sent. */
const REST = 300;
/** How far one key moves the colour: hue in degrees, saturation from 0 to 1. */
const STEPS: Record<string, [hue: number, saturation: number]> = {
  ArrowRight: [5, 0],
  ArrowLeft: [-5, 0],
  ArrowUp: [0, 0.05],
  ArrowDown: [0, -0.05],
};

/** The colour of a light: any on the wheel, or a white between warm and cold. Sent when the finger leaves it. */
@Component({
  selector: 'app-color-wheel',
  template: `
    <div
      class="wheel"
      role="slider"
      tabindex="0"
      aria-valuemin="0"
      aria-valuemax="360"
      [attr.aria-label]="'ADJUST_COLOR' | tp"
      [attr.aria-valuenow]="round(place().hue)"
      [attr.aria-valuetext]="color()"
      [style.--light]="color()"
      [style.--x]="knob().x"
      [style.--y]="knob().y"
      (pointerdown)="take($event)"
      (pointermove)="move($event)"
      (pointerup)="leave()"
      (pointercancel)="drag.set(undefined)"
      (keydown)="press($event)"
    ></div>
    <ion-range
      class="warmth"
      [attr.aria-label]="'ADJUST_COLOR' | tp"
      [min]="2200"
      [max]="11000"
      [step]="100"
      [value]="6600"
      (ionInput)="drag.set(colorOfWarmth(+$event.detail.value))"
      (ionKnobMoveEnd)="leave()"
    />
  `,
  styles: `
    :host {
      display: grid;
      gap: 8px;
    }
    .wheel {
      touch-action: none;
    }
  `,
  host: { '[attr.aria-busy]': 'saved.isSending()' },
  imports: [IonRange, TranslatePipe],
})
export class ColorWheelComponent {
  readonly value = input.required<string | undefined>();
  /** Rejects with a failure: then the wheel shows `value` again. */
  readonly command = input.required<(color: string) => Promise<unknown>>();

  protected readonly colorOfWarmth = colorOfWarmth;
  protected readonly round = Math.round;
  protected readonly saved = savedAtOnce<string | undefined>(
    this.value,
    color => this.command()(color!),
    () => undefined,
  );
  /** The colour under the finger, which isn't sent yet. */
  protected readonly drag = linkedSignal<string | undefined, string | undefined>({ source: this.value, computation: () => undefined });
  protected readonly color = computed(() => this.drag() ?? this.saved.shown() ?? '#ffffff');
  protected readonly place = computed(() => hueOf(this.color()));
  protected readonly knob = computed(() => {
    const { hue, saturation } = this.place();
    const angle = (hue * Math.PI) / 180;
    return { x: `${50 + 50 * saturation * Math.sin(angle)}%`, y: `${50 - 50 * saturation * Math.cos(angle)}%` };
  });
  private resting?: ReturnType<typeof setTimeout>;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.leave());
  }

  protected take(event: PointerEvent): void {
    (event.currentTarget as HTMLElement).setPointerCapture(event.pointerId);
    this.move(event);
  }

  protected move(event: PointerEvent): void {
    const wheel = event.currentTarget as HTMLElement;
    if (!wheel.hasPointerCapture(event.pointerId)) return;
    const { left, top, width } = wheel.getBoundingClientRect();
    const [x, y] = [event.clientX - left - width / 2, event.clientY - top - width / 2];
    const hue = ((Math.atan2(x, -y) * 180) / Math.PI + 360) % 360;
    this.drag.set(colorAt({ hue, saturation: Math.min(1, Math.hypot(x, y) / (width / 2)) }));
  }

  protected press(event: KeyboardEvent): void {
    const step = STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    const { hue, saturation } = this.place();
    this.drag.set(colorAt({ hue: (hue + step[0] + 360) % 360, saturation: Math.min(1, Math.max(0, saturation + step[1])) }));
    clearTimeout(this.resting);
    this.resting = setTimeout(() => this.leave(), REST);
  }

  protected leave(): void {
    clearTimeout(this.resting);
    const color = this.drag();
    if (color === undefined) return;
    this.drag.set(undefined);
    void this.saved.change(color);
  }
}
