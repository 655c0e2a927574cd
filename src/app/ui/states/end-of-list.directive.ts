import { DestroyRef, Directive, ElementRef, afterRenderEffect, inject, input, output } from '@angular/core';

/** Stands behind a list that comes in pieces: `<div [appEndOfList]="list" (reached)="readMore()">` asks for more until the screen is full. */
@Directive({ selector: '[appEndOfList]' })
export class EndOfListDirective {
  /** What was read so far. After each change the end is looked for again. */
  readonly appEndOfList = input.required<unknown>();
  readonly reached = output();

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const observer = new IntersectionObserver(entries => entries.at(-1)!.isIntersecting && this.reached.emit(), { rootMargin: '100px' });
    afterRenderEffect(() => {
      this.appEndOfList();
      observer.unobserve(element);
      observer.observe(element);
    });
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }
}
