import { Component, booleanAttribute, computed, inject, input, output } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '#core/texts/translate.pipe';

export type PanelStatus = 'ONLINE' | 'OFFLINE' | 'DEACTIVATED';

const COLORS: Record<PanelStatus, string> = { ONLINE: 'is-disarmed', OFFLINE: 'is-armed', DEACTIVATED: 'is-warning' };

/** One alarm system in a list. One that is offline or deactivated can't be chosen. */
@Component({
  selector: 'app-panel-card',
  template: `
    <ion-card [class.closed]="isClosed()">
      <ion-item lines="none" [button]="!isClosed()" [detail]="!isClosed() && !busy()" (click)="isClosed() || chosen.emit()">
        <div class="texts">
          <span class="name"
            >{{ name() }}
            @if (serial() && serial() !== name()) {
              <span class="serial">({{ serial() }})</span>
            }
          </span>
          @if (status(); as status) {
            <span class="status" [class]="colors[status]">{{ text() }}</span>
          }
        </div>
        @if (busy()) {
          <ion-spinner slot="end" name="crescent" color="secondary" [attr.aria-label]="'PLEASE_WAIT' | tp" />
        }
      </ion-item>
    </ion-card>
  `,
  styleUrl: './panel-card.component.css',
  imports: [IonCard, IonItem, IonSpinner, TranslatePipe],
})
export class PanelCardComponent {
  private readonly tp = inject(TranslatePipe);

  readonly name = input.required<string>();
  /** Shown behind the name, unless it is the name. */
  readonly serial = input<string>();
  /** Not every vendor tells one. */
  readonly status = input<PanelStatus>();
  /** It is being opened. */
  readonly busy = input(false, { transform: booleanAttribute });
  readonly chosen = output();

  protected readonly colors = COLORS;
  protected readonly isClosed = computed(() => this.status() === 'OFFLINE' || this.status() === 'DEACTIVATED');
  protected readonly text = computed(() => this.tp.transform(this.status()!).toLocaleUpperCase());
}
