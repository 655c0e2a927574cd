import { Component, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { ThemeService } from '#core/screen/theme.service';

/**
 * The outside of a page without an open panel: title, wave, content. A title of more than words has `slot="heading"`; buttons
 * beside it stand in `ion-buttons`, those below the page in an `ion-footer`.
 */
@Component({
  selector: 'app-title-frame',
  template: `
    <ion-header class="ion-no-border">
      <ion-toolbar>
        <ion-title
          ><h1 class="title">{{ heading() }}<ng-content select="[slot=heading]" /></h1
        ></ion-title>
        <ng-content select="ion-buttons" />
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <img class="page-wave" [src]="theme.image('wavy-m.png')" alt="" />
      <ng-content />
    </ion-content>
    <ng-content select="ion-footer" />
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
  imports: [IonContent, IonHeader, IonTitle, IonToolbar],
})
export class TitleFrameComponent {
  protected readonly theme = inject(ThemeService);

  readonly heading = input('');
}
