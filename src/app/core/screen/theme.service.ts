import { Injectable, computed, inject, signal } from '@angular/core';
import { factsOf } from '#platform/brands';
import { Device } from '#platform/phone/device';
import { SETTINGS } from '#platform/settings';
import { Store } from '#platform/store';

/** The light and the dark theme, and the brand's pictures that fit. */
@Injectable({ providedIn: 'root' })
export class ThemeService {
  private readonly store = inject(Store);
  private readonly device = inject(Device);

  readonly brand = SETTINGS.brand;
  readonly facts = factsOf(SETTINGS.brand);
  readonly darkTheme = signal(false);
  readonly prefix = computed(() => (this.darkTheme() ? 'dark-' : ''));

  /** Applies the stored theme; returns what stands before the names of its pictures. */
  async setTheme(): Promise<string> {
    await this.manualChange(this.facts.hasThemes && (await this.store.get('darkTheme')) === true);
    return this.prefix();
  }

  async manualChange(on: boolean): Promise<void> {
    this.toggleDarkTheme(on);
    await this.store.set('darkTheme', on);
  }

  /** Shows a theme without remembering it. */
  toggleDarkTheme(on: boolean): void {
    this.darkTheme.set(on);
    document.body.classList.toggle('darkTheme', on);
    void this.device.colourStatusBar(this.barColour(on)).catch(() => undefined);
  }

  isDarkTheme(): boolean {
    return this.darkTheme();
  }

  /** A colour of the theme, by its name: "primary". */
  getThemeColor(name: string): string {
    return variable(`--ion-color-${name}`);
  }

  /** Path of one of the brand's pictures, like "logo.png". */
  image(file: string): string {
    return `assets/images/${this.brand}/${this.prefix()}${file}`;
  }

  private barColour(dark: boolean): string {
    if (this.brand === 'norvane') return dark ? '#0a2a71' : '#00152a';
    // As the headers: the primary colour is pale in the dark, and the phone's white signs would vanish on it.
    return variable('--app-bar');
  }
}

const variable = (name: string): string => getComputedStyle(document.body).getPropertyValue(name).replace(/\s/g, '');
