import { Component, effect, input, untracked } from '@angular/core';
import { load } from '#core/reading/load';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { LoadFailedComponent } from '#ui/states/load-failed.component';

/** A code that another phone or a camera reads. What it holds may be a secret: it stands nowhere else. */
@Component({
  selector: 'app-qr-code',
  template: `
    @let state = picture.state();
    @if (state.status === 'ready') {
      <svg role="img" shape-rendering="crispEdges" [attr.viewBox]="state.value.frame" [attr.aria-label]="'QR_CODE' | tp">
        <path fill="#ffffff" d="M-4-4h999v999h-999z" />
        <path fill="#000000" [attr.d]="state.value.outline" />
      </svg>
    } @else if (state.status === 'failed') {
      <app-load-failed text="SOMETHING_WRONG" (retry)="picture.run()" />
    }
  `,
  styles: `
    :host {
      display: block;
      aspect-ratio: 1;
    }
    svg {
      display: block;
      border-radius: inherit;
    }
  `,
  host: { class: 'code' },
  imports: [LoadFailedComponent, TranslatePipe],
})
export class QrCodeComponent {
  readonly text = input.required<string>();
  /** How much of it may be hidden or dirty: L for the least, then M, Q and H. */
  readonly level = input.required<'L' | 'M' | 'Q' | 'H'>();

  protected readonly picture = load(() => this.draw(this.text(), this.level()), { afterNews: 'stays' });

  constructor() {
    effect(() => {
      this.text();
      this.level();
      void untracked(() => this.picture.run());
    });
  }

  private async draw(text: string, level: 'L' | 'M' | 'Q' | 'H') {
    const [{ correction, generate }, { toSvgPath }] = await Promise.all([import('lean-qr'), import('lean-qr/extras/svg')]);
    const code = generate(text, { minCorrectionLevel: correction[level], maxCorrectionLevel: correction[level] });
    const size = code.size + 8; // four modules of margin at each side
    return { frame: `-4 -4 ${size} ${size}`, outline: toSvgPath(code) };
  }
}
