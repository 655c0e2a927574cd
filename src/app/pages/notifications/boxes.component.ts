import { Component, input, model } from '@angular/core';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';

export type Ticks = Readonly<Partial<Record<string, boolean>>>;

export interface Box {
  readonly name: string;
  readonly text: string;
}

/** Check boxes that wait for a button. The one whose name is given as `all` ticks or clears the others; a single one leaves it as it is. */
@Component({
  selector: 'app-boxes',
  template: `
    @for (box of boxes(); track box.name) {
      <ion-checkbox
        labelPlacement="end"
        justify="start"
        [class.all]="box.name === all()"
        [checked]="!!ticked()[box.name]"
        (ionChange)="tick(box.name, $event.detail.checked)"
        >{{ box.text }}</ion-checkbox
      >
    }
  `,
  host: { class: 'boxes two' },
  imports: [IonCheckbox],
})
export class BoxesComponent {
  readonly boxes = input.required<readonly Box[]>();
  readonly ticked = model.required<Ticks>();
  readonly all = input<string>();

  protected tick(name: string, isOn: boolean): void {
    const names = name === this.all() ? this.boxes().map(box => box.name) : [name];
    this.ticked.update(ticked => ({ ...ticked, ...Object.fromEntries(names.map(name => [name, isOn])) }));
  }
}
