import { Component } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { ownModal } from '#core/screen/modals';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import type { IconName } from './icons.ts';

/** Icons for the places that a group saves. */
const ICONS = [
  ...(['home', 'school', 'barbell', 'football', 'storefront', 'business', 'ice-cream', 'car'] as const),
  ...(['bus', 'train', 'bicycle', 'airplane', 'body', 'bed', 'walk', 'color-palette'] as const),
  ...(['desktop', 'golf', 'restaurant', 'musical-notes', 'pizza', 'wine', 'beer', 'game-controller'] as const),
] satisfies IconName[];

/** Answers with the name of the icon that was tapped. */
@Component({
  selector: 'app-icon-selector',
  template: `
    <app-modal-frame heading="Select icon">
      <div>
        @for (icon of icons; track icon) {
          <button type="button" class="icon-button" [attr.aria-label]="icon" (click)="own.close(icon)"><ion-icon [name]="icon" aria-hidden="true" /></button>
        }
      </div>
    </app-modal-frame>
  `,
  styles: `
    div {
      display: grid;
      grid-template-columns: repeat(4, 1fr);
      gap: 16px;
      padding: 16px;
      font-size: 45px;
    }
    button {
      width: auto;
      height: 64px;
      font-size: inherit;
    }
  `,
  imports: [IonIcon, ModalFrameComponent],
})
export class IconSelectorPage {
  readonly own = ownModal<IconName>();
  protected readonly icons = ICONS;
}
