import { Component, computed, input } from '@angular/core';

/** An e-mail address, or another name. A long address goes on below after its "@". */
@Component({
  selector: 'app-address',
  template: `
    @for (part of parts(); track $index) {
      <span [textContent]="part"></span><wbr />
    }
  `,
})
export class AddressComponent {
  readonly text = input.required<string>();
  protected readonly parts = computed(() => this.text().split(/(?<=@)/));
}
