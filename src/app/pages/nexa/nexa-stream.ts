import { DestroyRef, Injectable, inject, signal } from '@angular/core';
import { Subject } from 'rxjs';
import { EventSockets } from '#platform/network/event-socket';
import { SETTINGS } from '#platform/settings';
import { SessionService } from '#core/accounts/session.service';

/** Milliseconds. A phone that wakes up has its connection back by then. */
const GRACE = 2000;

interface Login {
  user: string;
  password: string;
  /** Their ids. */
  bridges: string[];
}

/** What the open bridge tells as it happens. The connection knows the password, so it ends with the page and with the sign-in. */
@Injectable()
export class NexaStream {
  private readonly sockets = inject(EventSockets);

  /** Each one a text that holds JSON. */
  readonly events = new Subject<string>();
  /** What happened before it wasn't told. */
  readonly connected = new Subject<void>();
  /** Nothing is told for the time being. */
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

  /** In place of the one before. */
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
