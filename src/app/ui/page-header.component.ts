import { Component, ElementRef, inject, input, signal, viewChild } from '@angular/core';
import { Router } from '@angular/router';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { AccountService } from '#core/account.service';
import { Navigation } from '#core/navigation';
import { TranslatePipe } from '#core/translate.pipe';
import { Unsaved } from '#core/unsaved';

/** The header of a page: its title, and the way to one's own profile. What stands before the title comes inside, with `slot="start"`. */
@Component({
  selector: 'app-page-header',
  template: `
    <ion-header class="ion-no-border">
      <ion-toolbar>
        <ng-content />
        <div class="line">
          <ion-title
            ><h1 #heading class="title" tabindex="-1">{{ title() }}</h1></ion-title
          >
          <button type="button" [attr.aria-label]="('PROFILE' | tp) + ': ' + user()" (click)="openProfile()">
            @if (user()) {
              <ion-icon name="person" aria-hidden="true" />
              <span>{{ user() }}</span>
            }
          </button>
        </div>
      </ion-toolbar>
    </ion-header>
  `,
  styleUrl: './page-header.component.css',
  imports: [IonHeader, IonIcon, IonTitle, IonToolbar, TranslatePipe],
})
export class PageHeaderComponent {
  private readonly account = inject(AccountService);
  private readonly navigation = inject(Navigation);
  private readonly router = inject(Router);
  private readonly unsaved = inject(Unsaved);

  readonly title = input.required<string>();
  protected readonly user = signal('');
  private readonly heading = viewChild.required<ElementRef<HTMLElement>>('heading');

  constructor() {
    void this.showUser();
  }

  /** Screen readers then tell which page this is, and the keyboard goes on from there. */
  focus(): void {
    this.heading().nativeElement.focus();
  }

  private async showUser(): Promise<void> {
    const user = await this.account.current();
    this.user.set([user?.firstname, user?.lastname].filter(Boolean).join(' ') || (user?.email ?? ''));
  }

  protected async openProfile(): Promise<void> {
    if (await this.unsaved.mayLeave()) await this.navigation.toRoot('/start-profile', { fromRoute: this.router.url });
  }
}
