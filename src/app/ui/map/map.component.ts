import { Component, DestroyRef, ElementRef, afterRenderEffect, computed, inject, input, output, signal, untracked, viewChild } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import OlMap from 'ol/Map.js';
import View from 'ol/View.js';
import Attribution from 'ol/control/Attribution.js';
import TileLayer from 'ol/layer/Tile.js';
import { fromLonLat, toLonLat } from 'ol/proj.js';
import Google from 'ol/source/Google.js';
import { localClouds, outsideAddress } from '#platform/local-clouds';
import { SETTINGS } from '#platform/settings';
import { SteadyClock } from '#platform/steady-clock';
import { Freshness, type Reading } from '#core/reading/freshness';
import { ThemeService } from '#core/screen/theme.service';
import type { IconName } from '#ui/pictures/icons';
import { LoadFailedComponent } from '#ui/states/load-failed.component';
import { DARK_STYLES } from './map-theme.ts';

/** Degrees. */
export interface Position {
  lat: number;
  lng: number;
}

export interface MapMarker extends Position {
  readonly id: string;
  readonly icon: IconName;
  /** A colour of the theme, like "danger". */
  readonly color: string;
  /** Degrees clockwise. */
  readonly rotation?: number;
  /** Shown in a bubble after a tap. */
  readonly text?: string;
}

/** An arrow that points where somebody goes, with the time of the position below it. */
export interface MapPerson extends Position {
  readonly id: string;
  /** Degrees clockwise. */
  readonly rotation: number;
  readonly label?: string;
  readonly note?: string;
  readonly isRed?: boolean;
  /** It tells where they were, and nothing newer is known. */
  readonly isOld?: boolean;
  /** Faint, without a label: the way behind them. */
  readonly isTrail?: boolean;
}

/** A map with people, homes or devices on it. It fills its place, and says when it can't be shown. */
@Component({
  selector: 'app-map',
  templateUrl: './map.component.html',
  styleUrl: './map.component.css',
  imports: [IonIcon, LoadFailedComponent],
})
export class MapComponent {
  private readonly place = viewChild.required<ElementRef<HTMLElement>>('place');
  private readonly source = viewChild.required<ElementRef<HTMLElement>>('source');
  private readonly clock = inject(SteadyClock);
  private readonly theme = inject(ThemeService);

  /** The map's centre at first; a new one moves the map there. */
  readonly center = input.required<Position>();
  readonly zoom = input(16);
  readonly markers = input<readonly MapMarker[]>([]);
  readonly people = input<readonly MapPerson[]>([]);
  /** The centre, at each step of people's own moves: also while the map still glides. */
  readonly moved = output<Position>();
  /** Whether a map can be seen. */
  readonly ready = output<boolean>();

  protected readonly state = signal<'loading' | 'ready' | 'failed'>('loading');
  protected readonly isDark = this.theme.darkTheme;
  protected readonly opened = signal<MapMarker['id'] | undefined>(undefined);
  /** Only a map that failed is read anew by itself. */
  private readonly reading: Reading = {
    shown: Infinity,
    tried: Infinity,
    isRunning: computed(() => this.state() === 'loading'),
    renews: () => true,
    afterNews: 'stays',
    markOld: () => undefined,
    renew: () => this.load(),
  };
  private readonly view = new View({ center: [0, 0], zoom: 16, maxZoom: 20, minZoom: 3 });
  private readonly layer = new TileLayer<Google>();
  private map?: OlMap;
  /** The app moves it, not its user. */
  private isPlacing = false;
  /** Grows with each drawing: the markers stand above the map, and follow it. */
  private readonly drawings = signal(0);
  protected readonly placed = computed(() => this.onScreen(this.markers()));
  protected readonly placedPeople = computed(() => this.onScreen(this.people()));

  constructor() {
    inject(Freshness).follow(this.reading);
    afterRenderEffect(() => {
      const target = this.place().nativeElement;
      untracked(() => (this.map ??= this.start(target)));
    });
    afterRenderEffect(() => {
      const [center, zoom] = [coordinateOf(this.center()), this.zoom()];
      this.isPlacing = true;
      this.view.setCenter(center);
      this.view.setZoom(zoom);
      this.isPlacing = false;
    });
    afterRenderEffect(() => {
      const isDark = this.theme.darkTheme();
      untracked(() => void this.load(isDark));
    });
    inject(DestroyRef).onDestroy(() => {
      this.map?.setTarget();
      this.layer.getSource()?.dispose();
    });
  }

  /** With their places on the screen, as the map lies now. */
  private onScreen<Thing extends Position>(things: readonly Thing[]): (Thing & { x: number; y: number })[] {
    this.drawings();
    return things.flatMap(thing => {
      const pixel = this.map?.getPixelFromCoordinate(coordinateOf(thing)) as [number, number] | null | undefined;
      return pixel ? [{ ...thing, x: pixel[0], y: pixel[1] }] : [];
    });
  }

  private start(target: HTMLElement): OlMap {
    const attribution = new Attribution({ collapsible: false, target: this.source().nativeElement });
    const map = new OlMap({ target, view: this.view, layers: [this.layer], controls: [attribution] });
    this.view.on('change:center', () => {
      const center = this.view.getCenter();
      if (center && !this.isPlacing) this.moved.emit(positionOf(center));
    });
    map.on('postrender', () => this.drawings.update(count => count + 1));
    return map;
  }

  protected async load(isDark = this.theme.darkTheme()): Promise<void> {
    this.tell('loading');
    await localClouds().catch(() => undefined);
    const source = new Google({
      key: SETTINGS.firebaseConfig.apiKey,
      url: `${outsideAddress(SETTINGS.mapTilesUrl)}/`,
      language: document.documentElement.lang || 'en',
      ...(isDark && { styles: DARK_STYLES }),
      // Without an answer the source would wait for ever.
      fetchSessionToken: (url, options) => fetch(url, options).catch(() => new Response('{}', { status: 503 })),
    });
    // `void`: a listener that answers false keeps the event from all others, also from the layer.
    const hear = (event: 'change' | 'tileloadend' | 'tileloaderror', state: 'ready' | 'failed', counts = () => true) =>
      source.on([event], () => void (this.layer.getSource() === source && counts() && this.tell(state)));
    hear('change', 'failed', () => source.getState() === 'error');
    hear('tileloadend', 'ready');
    hear('tileloaderror', 'failed', () => this.state() === 'loading');
    this.layer.getSource()?.dispose();
    this.layer.setSource(source);
  }

  private tell(state: 'loading' | 'ready' | 'failed'): void {
    if (this.state() === state) return;
    this.state.set(state);
    this.reading.tried = state === 'failed' ? this.clock.now() : Infinity;
    this.ready.emit(state === 'ready');
  }
}

const coordinateOf = ({ lat, lng }: Position) => fromLonLat([lng, lat]);

function positionOf(coordinate: number[]): Position {
  const [lng = 0, lat = 0] = toLonLat(coordinate);
  return { lat, lng };
}
