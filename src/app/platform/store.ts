import { Injectable } from '@angular/core';
import { Capacitor } from '@capacitor/core';
import type { StoredValues } from '#core/stored-values';

type Key = keyof StoredValues & string;

/**
 * The persistent key-value store: the only state that screens share. On phones it is the system's protected storage,
 * because tokens lie there. Calls run in the order given.
 */
@Injectable({ providedIn: 'root' })
export class Store {
  private readonly body = Capacitor.isNativePlatform() ? protectedBody() : browserBody;
  private last: Promise<unknown> = Promise.resolve();

  /** The value as it was written; null when there is none. */
  get<K extends Key>(key: K): Promise<StoredValues[K] | null> {
    return this.inTurn(async () => {
      const text = await (await this.body).get(PREFIX + key);
      return text === null ? null : (JSON.parse(text) as StoredValues[K]);
    });
  }

  set<K extends Key>(key: K, value: StoredValues[K] | null): Promise<void> {
    const text = JSON.stringify(value ?? null); // as it is now: callers go on working with the record
    return this.inTurn(async () => (await this.body).set(PREFIX + key, text));
  }

  remove(key: Key): Promise<void> {
    return this.inTurn(async () => (await this.body).remove(PREFIX + key));
  }

  clear(): Promise<void> {
    return this.inTurn(async () => {
      const body = await this.body;
      for (const key of await body.keys()) if (key.startsWith(PREFIX)) await body.remove(key);
    });
  }

  private inTurn<T>(work: () => Promise<T>): Promise<T> {
    const result = this.last.then(work);
    this.last = result.catch(() => undefined);
    return result;
  }
}

/** The framework and the backend's SDK keep things beside ours. */
const PREFIX = 'app.';

interface Body {
  get(key: string): Promise<string | null>;
  set(key: string, text: string): Promise<void>;
  remove(key: string): Promise<void>;
  keys(): Promise<string[]>;
}

const browserBody: Promise<Body> = Promise.resolve({
  get: async key => localStorage.getItem(key),
  set: async (key, text) => localStorage.setItem(key, text),
  remove: async key => localStorage.removeItem(key),
  keys: async () => Object.keys(localStorage),
});

async function protectedBody(): Promise<Body> {
  const { SecureStorage, KeychainAccess } = await import('@aparajita/capacitor-secure-storage');
  await SecureStorage.setKeyPrefix('');
  await SecureStorage.setDefaultKeychainAccess(KeychainAccess.afterFirstUnlockThisDeviceOnly);
  return {
    get: key => SecureStorage.getItem(key),
    set: (key, text) => SecureStorage.setItem(key, text),
    remove: key => SecureStorage.removeItem(key),
    keys: () => SecureStorage.keys(),
  };
}
