import { Component, inject, signal } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import type { ViewWillEnter } from '@ionic/angular/common';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { Store } from '#platform/store';
import { AccountService } from '#core/accounts/account.service';
import { TypedSignIn } from '#core/accounts/typed-sign-in';
import { isWrongPassword } from '#core/accounts/vendor-tokens';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { Navigation } from '#core/screen/navigation';
import { failureText } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { PasswordFieldComponent } from '#ui/fields/password-field.component';
import { TitleFrameComponent } from '#ui/frames/title-frame.component';
import { AddPanelButtonsComponent } from './add-panel-buttons.component.ts';
import { CrowPanelAdding } from './crow-panel-adding.ts';
import { CrowPanelFieldsComponent, crowPanelForm } from './crow-panel-fields.component.ts';

/** Signs in to the Crow cloud with a typed password, and adds a panel to the account there. */
@Component({
  selector: 'app-crow-add-panel',
  template: `
    <app-title-frame [heading]="'ADD_PANEL_WITH_CROW' | tp">
      @if (!addPanelFormReady()) {
        <div class="blank"><ion-spinner name="crescent" color="secondary" [attr.aria-label]="'PLEASE_WAIT' | tp" /></div>
      } @else {
        @if (!token()) {
          <p class="ask">
            <span>{{ 'DO_YOU_HAVE_CROW' | tp }}</span><ion-button fill="outline" (click)="goWithoutAccount()">{{ 'NO' | tp }}</ion-button>
          </p>
        }
        <form [formGroup]="addPanelForm" (ngSubmit)="initAddPanel()">
          <app-password-field autocomplete="off" [class.required]="!token()" [control]="pw" [label]="'CROW_PW' | tp" />
          <app-crow-panel-fields [form]="addPanelForm" />
          <app-add-panel-buttons [busy]="!!work.running()" [disabled]="addPanelForm.invalid || (!token() && !pw.value)" />
        </form>
      }
    </app-title-frame>
  `,
  styleUrl: './add-panel.css',
  providers: [CrowPanelAdding],
  imports: [
    AddPanelButtonsComponent,
    CrowPanelFieldsComponent,
    IonButton,
    IonSpinner,
    PasswordFieldComponent,
    ReactiveFormsModule,
    TitleFrameComponent,
    TranslatePipe,
  ],
})
export class CrowAddPanelPage implements ViewWillEnter {
  private readonly account = inject(AccountService);
  private readonly adding = inject(CrowPanelAdding);
  private readonly navigation = inject(Navigation);
  private readonly signIn = inject(TypedSignIn);
  private readonly store = inject(Store);

  protected readonly token = signal('');
  protected readonly addPanelFormReady = signal(false);
  protected readonly work = oneAtATime<'add'>();
  protected readonly addPanelForm = crowPanelForm();
  /** The password of the Crow account. With a token it is only needed when it has changed. */
  protected readonly pw = new FormControl('', { nonNullable: true });

  async ionViewWillEnter(): Promise<void> {
    this.token.set((await this.store.get('access_token')) ?? '');
    this.addPanelFormReady.set(true);
  }

  /** Leads to the form that makes a Crow account by itself. */
  protected async goWithoutAccount(): Promise<void> {
    await this.navigation.toRoot('/add-panel/basic-add-panel');
  }

  protected initAddPanel(): Promise<void> {
    return this.work.run('add', async () => {
      if (!this.token() || (this.pw.dirty && this.pw.value)) {
        try {
          const user = await this.account.current();
          if (!user) throw new Error('Nobody is signed in');
          const { token } = await this.signIn.crow(user, this.pw.value);
          this.token.set(token);
          this.pw.markAsPristine();
        } catch (error) {
          return this.adding.tell(error, isWrongPassword(error) ? 'INVALID_CROW_PASSWORD' : 'SOMETHING_WRONG', 2000);
        }
      }
      await this.addPanel();
    });
  }

  private async addPanel(): Promise<void> {
    let name: string;
    try {
      name = await this.adding.addPanel(this.token(), this.addPanelForm);
    } catch (error) {
      const isWrong = /Wrong|Invalid/.test(failureText((error as { error?: unknown }).error));
      return this.adding.tell(error, isWrong ? 'SOMETHING_WRONG_OR_INVALID_PANEL' : 'SOMETHING_WRONG');
    }
    await this.adding.finish(name);
  }
}
