import { DestroyRef, Injectable, inject, signal } from '@angular/core';
import type { PositionFailure } from '#platform/phone/positions';
import { Store } from '#platform/store';
import { SessionService } from '#core/accounts/session.service';
import { Tries } from '#core/changing/tries';
import { LoggerService } from '#core/screen/logger.service';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { FirebaseChatService } from './chat.service.ts';
import { GeolocationService } from './geolocation.service.ts';
import type { ChatMessageRecord } from './help-records.ts';
import { pictureOf } from './place-picture.ts';

/** "late": people must know that it isn't sent. "sent": the backend has it, and the lists will show it in a moment. */
export interface Unsent {
  message: ChatMessageRecord;
  state: 'sending' | 'late' | 'sent';
}

/** Milliseconds after which people read that a message isn't sent yet. */
const SOON = 1500;
/** Milliseconds for which a sent message is kept here: by then the lists show it. */
const SHOWN_BY_LISTS = 5000;

/**
 * What was written and isn't with the backend yet. It is tried again until it is there, or until the person gives it up or logs out;
 * all but pictures also after a restart of the app. "Sent" means that the backend has accepted it.
 */
@Injectable({ providedIn: 'root' })
export class Outbox {
  private readonly chat = inject(FirebaseChatService);
  private readonly geolocation = inject(GeolocationService);
  private readonly logger = inject(LoggerService);
  private readonly session = inject(SessionService);
  private readonly store = inject(Store);
  private readonly tp = inject(TranslatePipe);
  private readonly tries = inject(Tries);

  readonly unsent = signal<readonly Unsent[]>([]);
  /** What the latest alert had to go out without: the position, or only the map. */
  readonly missing = signal<PositionFailure | 'picture' | undefined>(undefined);

  /** Other tabs of this browser may try to send the same messages: what is given up in one must not go out from another. */
  private readonly tabs = new BroadcastChannel('given-up-messages');

  /** Ids of all that this tab has tried to send. */
  private readonly own = new Set<string>();

  constructor() {
    this.tabs.onmessage = ({ data }: MessageEvent<string>) => this.remove(data);
    inject(DestroyRef).onDestroy(() => this.tabs.close());
    this.session.ended.subscribe(() => {
      this.unsent.set([]);
      this.missing.set(undefined);
    });
  }

  /** Sends what the app couldn't send before it was closed. */
  async resume(): Promise<void> {
    const { ends } = this.session;
    const kept = ((await this.store.get('unsentMessages')) ?? []) as ChatMessageRecord[];
    if (ends !== this.session.ends) return;
    for (const message of kept) if (!this.unsent().some(other => other.message.id === message.id)) void this.send(message);
  }

  /** True when it was accepted, false when it was given up or the sign-in has ended. */
  async send(message: ChatMessageRecord): Promise<boolean> {
    this.own.add(message.id);
    this.unsent.update(all => [...all, { message, state: 'sending' }]);
    await this.keep();
    const isWanted = () => this.unsent().some(other => other.message.id === message.id);
    const late = () => this.mark(message, 'late');
    const timer = setTimeout(late, SOON);
    const isSent = await this.tries.until(isWanted, () => this.chat.addChatMessage(message, isWanted), late);
    clearTimeout(timer);
    if (!isSent) return false;
    const isGivenUp = !isWanted(); // too late: others have it, and people must know
    this.mark(message, 'sent');
    setTimeout(() => this.remove(message.id), SHOWN_BY_LISTS);
    await this.keep();
    if (message.type === 'alert') {
      this.logger.showToast(`${this.tp.transform('ALERT_SENT')}!`, 1000, 'top');
      if (!isGivenUp) void this.addPlace(message);
    }
    return true;
  }

  async giveUp({ id }: ChatMessageRecord): Promise<void> {
    this.remove(id);
    this.tabs.postMessage(id);
    await this.keep();
  }

  /** The alert is out; where it came from follows, if that can be found out. */
  private async addPlace({ senderEmail: email, senderName: name, roomId }: ChatMessageRecord): Promise<void> {
    this.missing.set(undefined);
    const { ends } = this.session;
    const send = async (...content: [type: 'location' | 'message', text: string]) => {
      if (ends === this.session.ends) await this.send(await this.chat.newMessage({ email, name }, roomId, ...content));
    };
    try {
      const position = await this.geolocation.getCurrentLocation();
      const picture = await pictureOf(position).catch(error => void this.logger.handleError(error));
      if (picture) return await send('location', picture);
      this.missing.set('picture');
      await send('message', `${this.tp.transform('MY_LOCATION')}: ${position.latitude.toFixed(5)}, ${position.longitude.toFixed(5)}`);
    } catch (failure) {
      if (ends === this.session.ends) this.missing.set(failure === 'refused' ? 'refused' : 'unknown');
    }
  }

  private mark({ id }: ChatMessageRecord, state: Unsent['state']): void {
    this.unsent.update(all => all.map(other => (other.message.id === id && other.state !== 'sent' ? { ...other, state } : other)));
  }

  private remove(id: string): void {
    this.unsent.update(all => all.filter(other => other.message.id !== id));
  }

  /** Stores the unsent messages beside those of other tabs. Pictures are left out: too large for the phone's protected storage. */
  private async keep(): Promise<void> {
    const { ends } = this.session;
    try {
      const kept = ((await this.store.get('unsentMessages')) ?? []) as ChatMessageRecord[];
      if (ends !== this.session.ends) return;
      const others = kept.filter(({ id }) => !this.own.has(id));
      const messages = this.unsent().flatMap(({ message, state }) => (state === 'sent' || message.type === 'location' ? [] : [message]));
      await this.store.set('unsentMessages', [...others, ...messages]);
    } catch (error) {
      void this.logger.handleError(error); // it is sent all the same
    }
  }
}
