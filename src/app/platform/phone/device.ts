import { Injectable } from '@angular/core';
import { Capacitor } from '@capacitor/core';
import { SETTINGS } from '#platform/settings';
import { simulatedPhone } from './simulated-phone.ts';

export interface AppData {
  name: string;
  packageName: string;
  versionNumber: string;
  versionCode: string;
}

/** The phone, or the browser that plays one. */
@Injectable({ providedIn: 'root' })
export class Device {
  private readonly simulated = SETTINGS.localClouds && !Capacitor.isNativePlatform() ? simulatedPhone() : undefined;

  /** Runs in the native shell of a phone. */
  readonly isNative = Capacitor.isNativePlatform() || !!this.simulated?.native;
  readonly platform: 'ios' | 'android' | 'web' = this.simulated?.native ?? (Capacitor.getPlatform() as 'ios' | 'android' | 'web');

  /** Names of the platforms that it runs on, the most general last. */
  readonly platforms: readonly string[] = this.isNative ? [this.platform, 'mobile', 'native'] : ['web', navigator.maxTouchPoints > 0 ? 'mobile' : 'desktop'];

  /** The most wanted first, like "nb-NO". */
  get languages(): readonly string[] {
    return navigator.languages?.length ? navigator.languages : [navigator.language].filter(Boolean);
  }

  /** Only in the native shell. */
  async appData(): Promise<AppData> {
    if (this.simulated) {
      if (!this.simulated.app) throw new Error('The app data cannot be read');
      return this.simulated.app;
    }
    const { App } = await import('@capacitor/app');
    const { name, id, version, build } = await App.getInfo();
    return { name, packageName: id, versionNumber: version, versionCode: build };
  }

  /** Ground of the status bar, with light text on it. Nothing in a browser. */
  async colourStatusBar(colour: string): Promise<void> {
    document.querySelector('meta[name=theme-color]')?.setAttribute('content', colour);
    if (!Capacitor.isNativePlatform()) return;
    const { StatusBar, Style } = await import('@capacitor/status-bar');
    await StatusBar.setStyle({ style: Style.Dark }); // named after the ground: its text is light
    await StatusBar.setBackgroundColor({ color: colour });
  }

  /** The first screen stands: gives it the whole window below the status bar, and takes the splash screen away. */
  async showApp(): Promise<void> {
    if (!Capacitor.isNativePlatform()) return;
    const [{ StatusBar }, { SplashScreen }, { Keyboard }] = await Promise.all([
      import('@capacitor/status-bar'),
      import('@capacitor/splash-screen'),
      import('@capacitor/keyboard'),
    ]);
    try {
      await StatusBar.setOverlaysWebView({ overlay: false });
      if (this.platform === 'ios') await Keyboard.setAccessoryBarVisible({ isVisible: false });
    } finally {
      await SplashScreen.hide();
    }
  }

  /** From now on the app decides what the back key does; Ionic hands it on. Without this, the phone goes back by itself. */
  claimBackKey(): void {
    if (Capacitor.isNativePlatform()) void import('@capacitor/app').then(({ App }) => App.addListener('backButton', () => undefined));
  }

  /** Tells each address that the app was opened with, also the one that started it. */
  onAddress(opened: (address: string) => void): void {
    if (Capacitor.isNativePlatform()) void import('@capacitor/app').then(({ App }) => App.addListener('appUrlOpen', ({ url }) => opened(url)));
  }

  /** False where only people can close it: in a browser and on an iPhone. */
  async closeApp(): Promise<boolean> {
    if (this.platform !== 'android') return false;
    if (this.simulated) location.replace('about:blank');
    else await import('@capacitor/app').then(({ App }) => App.exitApp());
    return true;
  }

  /** Tells when the on-screen keyboard comes and goes; the returned function ends it. */
  onKeyboard(changed: (isVisible: boolean) => void): () => void {
    if (!Capacitor.isNativePlatform()) return () => undefined;
    const listeners = import('@capacitor/keyboard').then(({ Keyboard }) =>
      Promise.all([Keyboard.addListener('keyboardWillShow', () => changed(true)), Keyboard.addListener('keyboardWillHide', () => changed(false))]),
    );
    return () => void listeners.then(all => all.forEach(listener => void listener.remove()));
  }

  /** The app comes back from the background. */
  onResume(resumed: () => void): () => void {
    const changed = () => document.visibilityState === 'visible' && resumed();
    document.addEventListener('visibilitychange', changed);
    return () => document.removeEventListener('visibilitychange', changed);
  }
}
