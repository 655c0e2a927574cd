import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { outsideAddress } from '#platform/local-clouds';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { isAwake } from './camera-records.ts';
import type { CameraView, CameraViews, ChannelView } from './camera-views.ts';
import { DahuaDevicesService } from './dahua-devices.service.ts';

/**
 * The latest picture of a camera's channel, and whether the camera is awake. A tap opens the live picture. With a `name` there is a
 * line for it, and for what stands inside the element.
 */
@Component({
  selector: 'app-channel-picture',
  template: `
    @let address = channel().picture;
    @if (isAwaited()) {
      <ion-spinner name="crescent" color="secondary" aria-hidden="true" />
    } @else if (!address) {
      <ion-icon [name]="isOnline() ? 'videocam' : 'videocam-off'" aria-hidden="true" />
    }
    @if (address) {
      <img
        alt=""
        decoding="async"
        [src]="addressOf(address)"
        (load)="isLoaded.set(true)"
        (error)="isLoaded.set(false); cameras().snapError(camera(), channel())"
      />
    }
    @if (canPlay()) {
      <button type="button" [attr.aria-label]="('CAMERA_VIEW' | tp) + ': ' + (name() || camera().camera.name)" (click)="play()"></button>
    }
    @if (name()) {
      <span class="caption">
        <ng-container [ngTemplateOutlet]="icon" />
        <span
          >{{ name() }}
          @if (state()) {
            <small>{{ state() }}</small>
          }</span
        ><ng-content />
      </span>
    } @else if (sign()) {
      <span class="sign"><ng-container [ngTemplateOutlet]="icon" />{{ state() }}</span>
    }
    <ng-template #icon>
      @if (work.running()) {
        <ion-spinner name="crescent" [attr.aria-label]="'PLEASE_WAIT' | tp" />
      } @else if (sign(); as sign) {
        <ion-icon [name]="sign" aria-hidden="true" />
      }
    </ng-template>
  `,
  styles: `
    img {
      object-position: top; /* most cameras write the time there */
    }
    button {
      position: relative;
      border: 0;
      background: none;
    }
    .sign,
    .caption {
      pointer-events: none; /* the tap is for the picture below */
    }
    span ion-spinner {
      width: 24px;
      height: 24px;
      color: inherit;
    }
  `,
  host: { class: 'photo', '[class.silent]': '!isOnline()' },
  imports: [IonIcon, IonSpinner, NgTemplateOutlet, TranslatePipe],
})
export class ChannelPictureComponent {
  private readonly devices = inject(DahuaDevicesService);
  private readonly tp = inject(TranslatePipe);

  readonly cameras = input.required<CameraViews>();
  readonly camera = input.required<CameraView>();
  readonly channel = input.required<ChannelView>();
  readonly name = input('');

  protected readonly addressOf = outsideAddress;
  protected readonly work = oneAtATime<'play'>();
  protected readonly isLoaded = signal(false);
  protected readonly isAwaited = computed(() => {
    const { picture } = this.channel();
    return picture === undefined || (!!picture && !this.isLoaded());
  });
  protected readonly isOnline = computed(() => isAwake(this.camera().camera, this.channel().channel));
  protected readonly canPlay = computed(() => this.isOnline() && this.devices.canPlay());
  private readonly words = computed(() => [this.camera().camera.status, this.channel().channel.status]);
  protected readonly state = computed(() => {
    const texts = { offline: 'DAHUA_DEVICE_OFFLINE', sleep: 'DAHUA_DEVICE_SLEEP' } as const;
    const are = (['offline', 'sleep'] as const).filter(word => this.words().includes(word));
    if (!are.length && !this.isOnline()) return this.tp.transform('UNKNOWN');
    return are.map(word => this.tp.transform(texts[word])).join(' · ');
  });
  protected readonly sign = computed(() => {
    if (this.words().includes('offline')) return 'videocam-off';
    if (this.words().includes('sleep')) return 'moon';
    if (!this.isOnline()) return 'help-circle';
    return this.canPlay() ? 'play' : undefined;
  });

  protected play(): Promise<void> {
    return this.work.run('play', () => this.cameras().openDevicePlay(this.camera(), this.channel()));
  }
}
