import { Component, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { Navigation } from '#core/navigation';
import { ThemeService } from '#core/theme.service';
import { TranslatePipe } from '#core/translate.pipe';
import type { TextKey } from '#core/translate.service';

/** Holds the place of a page until it is built. */
@Component({
  selector: 'app-plain',
  templateUrl: './plain.page.html',
  imports: [IonButton, IonButtons, IonContent, IonHeader, IonIcon, IonTitle, IonToolbar, TranslatePipe],
})
export class PlainPage {
  private readonly navigation = inject(Navigation);
  private readonly route = inject(ActivatedRoute).snapshot;
  protected readonly themeService = inject(ThemeService);

  protected readonly heading = this.route.data['heading'] as TextKey;
  /** The shell has a header and a menu already. */
  protected readonly isAlone = !this.route.paramMap.has('mac') && !this.route.parent?.paramMap.has('mac');

  protected leave(): void {
    void this.navigation.toRoot(this.route.queryParamMap.get('fromRoute') ?? '/start-panel');
  }
}
