import { DestroyRef, Injectable, inject, signal } from '@angular/core';
import { Subject } from 'rxjs';
import { EventSockets } from '#platform/network/event-socket';
import { SETTINGS } from '#platform/settings';
import { SessionService } from '#core/accounts/session.service';

/** Milliseconds after which people are told of a lost connection: a phone that wakes up has it back by then. */
const GRACE = 2000;

interface Login {
  user: string;
  password: string;
  /** Ids of the bridges. */
  bridges: string[];
}

/** What the open bridge tells as it happens. The connection knows the password, so it ends with the page and with the sign-in. */
@Injectable()
export class NexaStream {
  private readonly sockets = inject(EventSockets);

  /** Each one a text that holds JSON. */
  readonly events = new Subject<string>();
  /** The connection stands, maybe after a gap: nobody has heard what happened before. */
  readonly connected = new Subject<void>();
  /** The connection has been missing for longer than `GRACE`: nobody hears what happens. False doesn't mean that there is one. */
  readonly isCut = signal(false);

  private end: (() => void) | undefined;
  private late: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    const signOut = inject(SessionService).ended.subscribe(() => this.close());
    inject(DestroyRef).onDestroy(() => {
      signOut.unsubscribe();
      this.close();
    });
  }

  /** Ends the connection before. */
  open(login: Login): void {
    this.close();
    this.wait();
    this.end = this.sockets.open(SETTINGS.nexaStreamUrl, {
      event: 'event',
      told: text => this.events.next(text),
      connected: send => {
        send('login', login);
        this.stopWaiting();
        this.connected.next();
      },
      lost: () => this.wait(),
    });
  }

  close(): void {
    this.end?.();
    this.end = undefined;
    this.stopWaiting();
  }

  private wait(): void {
    this.late ??= setTimeout(() => this.isCut.set(true), GRACE);
  }

  private stopWaiting(): void {
    clearTimeout(this.late);
    this.late = undefined;
    this.isCut.set(false);
  }
}
