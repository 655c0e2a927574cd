import { Component, inject, input } from '@angular/core';
import { ThemeService } from '#core/screen/theme.service';

/** The brand above the forms of an account. It makes room for the keyboard. */
@Component({
  selector: 'app-account-head',
  template: `
    @if (!keyboardIsVisible()) {
      <img class="page-wave small" [src]="theme.image('wavy-s.png')" alt="" />
    }
    <h1 [class.with-keyboard]="keyboardIsVisible()">
      <img class="logo" [class.large]="theme.facts.hasLargeLogo" [src]="theme.image('logo.png')" [alt]="theme.brand" />
    </h1>
  `,
  styles: `
    :host {
      display: block;
    }
    /* On a phone that lies on its side the fields need the room. */
    @media (orientation: landscape) and (max-height: 600px) {
      :host {
        display: none;
      }
    }
    h1 {
      display: grid;
      place-items: center;
      margin: 0 0 min(40px, 4vh);
    }
    .logo {
      width: min(252px, 100%);
    }
    .logo.large {
      width: min(286px, 100%);
    }
    .with-keyboard {
      margin-bottom: 24px;
    }
    .with-keyboard .logo {
      width: 150px;
    }
  `,
})
export class AccountHeadComponent {
  protected readonly theme = inject(ThemeService);
  readonly keyboardIsVisible = input.required<boolean>();
}
