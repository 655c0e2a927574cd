import { Injectable, inject } from '@angular/core';
import { Subject, type Observable } from 'rxjs';
import { Connection } from '#platform/connection';
import { AppLog } from './app-log.ts';
import { Overlays } from './overlays.ts';
import { TranslatePipe } from './translate.pipe.ts';

/** A phone loses its connection for a moment all the time. */
const GRACE = 5000;

/** Tells pages and the user when the product's backend can't be reached any more. */
@Injectable({ providedIn: 'root' })
export class NetworkService {
  private readonly connection = inject(Connection);
  private readonly log = inject(AppLog);
  private readonly overlays = inject(Overlays);
  private readonly tp = inject(TranslatePipe);

  private connected = true;
  private readonly online = new Subject<boolean>();
  private end?: () => void;
  private timeout?: ReturnType<typeof setTimeout>;

  /** Until this is called, the backend counts as reachable. */
  listenForConnectionChanges(): void {
    this.end?.();
    this.end = this.connection.follow(isConnected => {
      this.connected = isConnected;
      this.checkConnectedStatus();
    });
  }

  /** Reports from now on; the same value may come again. */
  subscribeConnectionStatus(): Observable<boolean> {
    return this.online.asObservable();
  }

  getConnected(): boolean {
    return this.connected;
  }

  private checkConnectedStatus(): void {
    clearTimeout(this.timeout);
    if (this.connected) this.online.next(true);
    else this.timeout = setTimeout(() => this.reportLoss(), GRACE);
  }

  private reportLoss(): void {
    this.online.next(false);
    this.overlays.showToast(this.tp.transform('FAILED_CONNECT'), 3000, 'top');
    void this.log.add('FAILED_CONNECT');
  }
}
