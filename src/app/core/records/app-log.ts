import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import { MissingScripts } from '#platform/missing-scripts';
import { Analytics } from '#platform/network/analytics';
import { Documents } from '#platform/network/documents';
import { Device, type AppData } from '#platform/phone/device';
import { SETTINGS } from '#platform/settings';
import { Store } from '#platform/store';
import type { LogItem } from './log-item.ts';
import { redact } from './redact.ts';

const LOG_COLLECTION = 'SystemLog';
/** So that a phone that is offline for weeks doesn't fill its store. */
const LONGEST_QUEUE = 500;

type Identity = Pick<LogItem, 'uid' | 'email' | 'serial' | 'provider'>;

const nobody = (): Identity => ({ uid: null, email: null, serial: null, provider: null });

/** What people do in the app and every failure, for the back office. Nothing secret gets in. */
@Injectable({ providedIn: 'root' })
export class AppLog {
  private readonly analytics = inject(Analytics);
  private readonly device = inject(Device);
  private readonly documents = inject(Documents);
  private readonly router = inject(Router);
  private readonly scripts = inject(MissingScripts);
  private readonly store = inject(Store);

  private identity = nobody();
  /** Changes when somebody leaves. */
  private visit = 0;
  private app?: AppData;
  private uploading?: Promise<void>;

  /** Resolves when the item is written, or queued until the next sign-in or start of the app. Titles with "opened" are left out. */
  async add(title: unknown, subtitle: unknown = null, type: 'info' | 'error' = 'info'): Promise<void> {
    if (type === 'error') this.scripts.notice(subtitle);
    const { visit } = this;
    const item = this.build(title, subtitle, type);
    if (item.title.toUpperCase().includes('OPENED')) return;
    if (type === 'error') console.error(item.title, subtitle instanceof Error ? redact(subtitle.stack) : item.subtitle);
    else console.info(item.title, item.subtitle ?? '');
    void this.logAnalytics(type === 'error' ? 'error_happened' : eventName(item.title));
    try {
      await this.write(item);
    } catch {
      // Nothing of who has left meanwhile stays on the phone.
      if (visit === this.visit) await this.changeQueue(items => [...items, item].slice(-LONGEST_QUEUE));
    }
  }

  /** Who the next items are about. */
  set(identity: Partial<Identity>): void {
    Object.assign(this.identity, identity, 'provider' in identity && { provider: identity.provider || 'NO_DATA' });
  }

  get provider(): string | null {
    return this.identity.provider;
  }

  /** Nobody is signed in any more. */
  forget(): void {
    this.visit++;
    this.identity = nobody();
  }

  /** From now on items carry this user, and those written without a connection are sent. */
  async setUserId(uid: string): Promise<void> {
    this.identity.uid = uid;
    void this.analytics.setUser(uid).catch(() => undefined);
    await this.uploadOldLog();
  }

  setApp(app: AppData): void {
    this.app = app;
  }

  get appData(): AppData | undefined {
    return this.app;
  }

  get versionNumber(): string {
    return this.app?.versionNumber ?? SETTINGS.version;
  }

  async logAnalytics(name: string, parameters: Record<string, unknown> = {}): Promise<void> {
    const { uid } = this.identity;
    await this.analytics
      .send(name, {
        ...(redact(parameters) as object),
        uid,
        when: new Date().toISOString(),
        versionNumber: this.app?.versionNumber ?? null,
        versioncode: this.app?.versionCode ?? null,
        packageName: this.app?.packageName ?? null,
      })
      .catch(() => undefined);
  }

  /** Each item keeps its id, so that one that got through unnoticed isn't written twice. */
  private uploadOldLog(): Promise<void> {
    return (this.uploading ??= (async () => {
      for (const item of (await this.store.get('log')) ?? []) {
        try {
          await this.write(item);
        } catch (error) {
          if ((error as { code?: string }).code === 'unavailable') return;
          continue; // it alone was refused
        }
        await this.changeQueue(items => items.filter(({ id }) => id !== item.id));
      }
    })()
      .catch(() => undefined)
      .finally(() => (this.uploading = undefined)));
  }

  private async write(item: LogItem): Promise<void> {
    await this.documents.set(LOG_COLLECTION, item.id, item);
  }

  private async changeQueue(change: (items: LogItem[]) => LogItem[]): Promise<void> {
    await this.store.change('log', items => change(items ?? [])).catch(() => undefined);
  }

  private build(title: unknown, subtitle: unknown, type: LogItem['type']): LogItem {
    return {
      title: textOf(title) ?? '',
      subtitle: textOf(subtitle),
      type,
      ...this.identity,
      versionNumber: this.app?.versionNumber ?? null,
      versionCode: this.app?.versionCode ?? null,
      packageName: this.app?.packageName ?? null,
      cordova: this.device.isNative,
      platform: this.device.platforms.join(','),
      timeStamp: new Date().toISOString(),
      currentUrl: this.router.url.split('?')[0]!,
      appName: this.app?.name ?? null,
      id: crypto.randomUUID().replaceAll('-', ''),
    };
  }
}

function textOf(value: unknown): string | null {
  if (value === null || value === undefined) return null;
  const safe = redact(value);
  return typeof safe === 'string' ? safe : JSON.stringify(safe);
}

/** Analytics must not learn who somebody is. */
const eventName = (title: string) =>
  title
    .replace(/[^\s:(,;]+@[^\s:),;]+/g, 'address')
    .toLowerCase()
    .replaceAll(' ', '_');
