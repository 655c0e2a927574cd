import { Directive, ElementRef, effect, inject, input } from '@angular/core';
import { TranslatePipe } from '#core/texts/translate.pipe';

/** Ionic names the parts of its search field in English alone. */
@Directive({ selector: 'ion-searchbar' })
export class SearchNamesDirective {
  readonly placeholder = input('');

  constructor() {
    const tp = inject(TranslatePipe);
    const search = inject<ElementRef<HTMLIonSearchbarElement>>(ElementRef).nativeElement;
    effect(() => {
      const [name, clear] = [this.placeholder(), tp.transform('CLEAR_SEARCH')];
      void search.getInputElement().then(field => {
        field.ariaLabel = name;
        search.querySelector('.searchbar-clear-button')!.ariaLabel = clear;
      });
    });
  }
}
