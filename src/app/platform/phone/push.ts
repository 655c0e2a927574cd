import { Injectable } from '@angular/core';
import type { FirebaseMessagingPlugin, Notification } from '@capacitor-firebase/messaging';
import { registerPlugin, type PluginListenerHandle } from '@capacitor/core';
import { Observable, merge } from 'rxjs';
import { pause } from '#platform/pause';

/** What a message carries for the app. */
export interface PushPayload {
  /** For the user, as it is. */
  info?: string;
  /** "callBellEvent": somebody rings at a camera. */
  msgType?: string;
  /** Panel id, with the camera and its channel. */
  mac?: string;
  deviceId?: string;
  channelId?: string;
  /** The user came by a tap on it. */
  wasTapped?: boolean;
}

/** As Android shows them in its settings. */
export interface PushChannel {
  id: string;
  name: string;
  description: string;
  /** A file of the app's project. */
  sound?: string;
}

/** The plugin's own script would bring the SDK's part for browsers into the app. In a browser a phone is played. */
const plugin = registerPlugin<FirebaseMessagingPlugin>('FirebaseMessaging', {
  web: async () => (await import('./simulated-push.ts')).simulatedPush,
});
/** Android's words, in its numbers. */
const [HIGH, PUBLIC] = [4, 1];
/** How often, and after how many milliseconds each, the phone is asked whether it has its new token. */
const [TRIES, PAUSE] = [10, 500];

/** Push messages, on phones only. */
@Injectable({ providedIn: 'root' })
export class Push {
  /** While the app runs, and the one that opened it. */
  readonly messages: Observable<PushPayload> = merge(
    heard<{ notification: Notification }, PushPayload>('notificationReceived', ({ notification }) => ({ ...payloadOf(notification), wasTapped: false })),
    heard<{ notification: Notification }, PushPayload>('notificationActionPerformed', ({ notification }) => ({ ...payloadOf(notification), wasTapped: true })),
  );
  /** The phone has got another token. */
  readonly tokens: Observable<string> = heard<{ token: string }, string>('tokenReceived', ({ token }) => token);

  /** Without asking. */
  async isAllowed(): Promise<boolean> {
    return (await plugin.checkPermissions()).receive === 'granted';
  }

  /** Asks the user, when that hasn't happened yet. */
  async requestPermission(): Promise<boolean> {
    return (await plugin.requestPermissions()).receive === 'granted';
  }

  async createChannel(channel: PushChannel): Promise<void> {
    await plugin.createChannel({ ...channel, importance: HIGH, visibility: PUBLIC, lights: true, vibration: true });
  }

  async token(): Promise<string> {
    return (await plugin.getToken()).token;
  }

  /** What is sent to the old one arrives nowhere any more. Fails when that isn't certain. */
  async replaceToken(): Promise<void> {
    const old = await this.token();
    await plugin.deleteToken(); // Android answers before it is done
    for (let tries = 0; tries < TRIES; tries++) {
      if ((await this.token()) !== old) return;
      await pause(PAUSE);
    }
    throw new Error('The push token could not be deleted');
  }

  /** Takes away what the phone shows of the app's messages. */
  async clearAll(): Promise<void> {
    await plugin.removeAllDeliveredNotifications();
  }
}

const payloadOf = ({ data }: Notification): PushPayload => (data ?? {}) as PushPayload;

function heard<Event, Value>(name: string, valueOf: (event: Event) => Value): Observable<Value> {
  const listen = plugin.addListener as (name: string, told: (event: Event) => void) => Promise<PluginListenerHandle>;
  return new Observable(observer => {
    const listener = listen(name, event => observer.next(valueOf(event)));
    listener.catch(error => observer.error(error));
    return () => void listener.then(({ remove }) => remove()).catch(() => undefined);
  });
}
