import { Component, DestroyRef, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { Connection } from '#platform/network/connection';
import { live } from '#core/reading/live';
import { valueOf } from '#core/reading/load';
import { shownTime } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { MapComponent as AreaMapComponent, type MapPerson } from '#ui/map/map.component';
import { FirebaseChatService } from './chat.service.ts';
import { GeolocationService, type OwnPosition } from './geolocation.service.ts';
import type { AssistanceSessionRecord } from './help-records.ts';

/** Milliseconds after which a position tells only where somebody was. */
const OLD = 60_000;
/** Milliseconds after which the map asks for this phone's position, unless a new one has just come. */
const RENEWAL = 20_000;

/** Where the person is, and whom they help. Each position carries its time. */
@Component({
  selector: 'app-help-map',
  template: `
    <div class="photo whole">
      @if (center(); as center) {
        <app-map [center]="center" [zoom]="18" [people]="people()" />
        @if (isLost()) {
          <span class="sign" role="status"
            ><ion-icon name="hourglass" aria-hidden="true" />{{ assistedSession()!.requesterName }} · {{ 'NO_NEW_POSITION' | tp }}</span
          >
        }
      } @else if (geolocation.failure(); as failure) {
        <p class="blank">{{ (failure === 'refused' ? 'POSITION_REFUSED' : 'POSITION_UNKNOWN') | tp }}</p>
      } @else {
        <ion-spinner name="crescent" [attr.aria-label]="'PLEASE_WAIT' | tp" />
      }
    </div>
  `,
  styles: `
    app-map {
      position: absolute;
      inset: 0;
    }
    .blank {
      place-self: center;
    }
    .photo .sign {
      color: var(--ion-color-alwaysDark-contrast);
    }
  `,
  imports: [AreaMapComponent, IonIcon, IonSpinner, TranslatePipe],
})
export class MapComponent {
  private readonly chat = inject(FirebaseChatService);
  private readonly connection = inject(Connection);
  private readonly tp = inject(TranslatePipe);
  protected readonly geolocation = inject(GeolocationService);

  /** The call that is followed here: somebody else's, or the person's own from another phone, to see whether that one still tells its position. */
  readonly assistedSession = input<AssistanceSessionRecord>();

  private readonly locations = live(() => this.chat.getLocations(this.assistedSession()!.id));
  private readonly assisted = computed(() => {
    const id = this.assistedSession()?.id;
    return id ? valueOf(this.locations)?.find(({ sessionId }) => sessionId === id) : undefined;
  });
  /** There is no position of the caller: the arrow on the map is the helper's own. */
  protected readonly isLost = computed(() => !!this.assistedSession() && !this.assisted() && this.locations.state().status !== 'loading');
  private readonly now = signal(this.connection.now());

  /** Changes only when the person has moved: a new object for each answer would move the map back to them. */
  protected readonly center = computed(
    () => {
      const place = this.assisted() ?? this.geolocation.locationHistory()[0];
      return place && { lat: place.latitude, lng: place.longitude };
    },
    { equal: (one, other) => one?.lat === other?.lat && one?.lng === other?.lng },
  );

  protected readonly people = computed<readonly MapPerson[]>(() => {
    const [own, ...trail] = this.geolocation.locationHistory();
    const assisted = this.assisted();
    return [
      ...trail.map((position, index) => ({ ...placeOf(position), id: `trail-${index}`, isTrail: true })),
      ...(own ? [{ ...placeOf(own), id: 'own', ...this.ageOf(own) }] : []),
      ...(assisted ? [{ ...placeOf(assisted), id: 'assisted', isRed: true, ...this.ageOf(assisted, this.assistedSession()?.requesterName) }] : []),
    ];
  });

  constructor() {
    const timer = setInterval(() => this.now.set(this.connection.now()), 1000);
    const renewal = setInterval(() => this.renew(), RENEWAL);
    inject(DestroyRef).onDestroy(() => {
      clearInterval(timer);
      clearInterval(renewal);
    });
    this.renew();
    const id = computed(() => this.assistedSession()?.id);
    effect(() => {
      if (id()) untracked(() => void this.locations.run());
    });
  }

  private renew(): void {
    const [newest] = this.geolocation.locationHistory();
    const isFresh = newest && this.connection.now() - Date.parse(newest.timeStamp) < RENEWAL / 2;
    if (!isFresh && document.visibilityState === 'visible') this.geolocation.getCurrentLocation().catch(() => undefined); // the map says why
  }

  private ageOf({ timeStamp }: OwnPosition, name?: string): Pick<MapPerson, 'label' | 'note' | 'isOld'> {
    const label = [name, shownTime(new Date(timeStamp), 'HH:mm:ss')].filter(Boolean).join(' · ');
    const isOld = this.now() - Date.parse(timeStamp) > OLD;
    return { label, isOld, ...(isOld && { note: this.tp.transform('NO_NEW_POSITION') }) };
  }
}

const placeOf = ({ latitude, longitude, rotation = 0 }: OwnPosition) => ({ lat: latitude, lng: longitude, rotation });
