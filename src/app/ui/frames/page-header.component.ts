import { Component, DestroyRef, ElementRef, computed, effect, inject, input, signal, viewChild } from '@angular/core';
import { Router } from '@angular/router';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { AccountService } from '#core/accounts/account.service';
import { Unsaved } from '#core/changing/unsaved';
import { Navigation } from '#core/screen/navigation';
import { TranslatePipe } from '#core/texts/translate.pipe';

const APP = document.title;

/** The header of a page: its title, and the way to one's own profile. What stands before the title comes inside, with `slot="start"`. */
@Component({
  selector: 'app-page-header',
  template: `
    <ion-header class="ion-no-border">
      <ion-toolbar>
        <ng-content />
        <div class="line">
          <ion-title
            ><h1 #heading class="title" tabindex="-1">{{ title() }}</h1>
            @if (home()) {
              <p>{{ home() }}</p>
            }
          </ion-title>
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
  /** The home's name: people may have several homes, whose pages look alike. */
  readonly home = input('');
  protected readonly user = signal('');
  private readonly heading = viewChild.required<ElementRef<HTMLElement>>('heading');

  constructor() {
    // The browser's tab and history show the title, too.
    const name = computed(() => [this.title(), this.home()].filter(Boolean).join(' · ') || APP);
    effect(() => (document.title = name()));
    inject(DestroyRef).onDestroy(() => document.title === name() && (document.title = APP)); // unless the next page has set its own already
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
