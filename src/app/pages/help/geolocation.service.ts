import { Injectable, inject, signal } from '@angular/core';
import { BackgroundDocuments } from '#platform/background-documents';
import { Connection } from '#platform/connection';
import { Positions, type Fix, type PositionFailure } from '#platform/positions';
import { SessionService } from '#core/session.service';
import { TranslatePipe } from '#core/translate.pipe';
import type { LocationRecord } from './help-records.ts';
import { Tries } from './tries.ts';

/** Where this phone is, at its own time. */
export type OwnPosition = Pick<LocationRecord, 'latitude' | 'longitude' | 'rotation' | 'timeStamp'>;

/** The newest, and the faint trail behind it. */
const KEPT = 3;
/** Milliseconds between two positions that the group gets. */
const PACE = 3000;

/** The positions of this phone: for its own map, and for those who follow a call for help. */
@Injectable({ providedIn: 'root' })
export class GeolocationService {
  private readonly connection = inject(Connection);
  private readonly documents = inject(BackgroundDocuments);
  private readonly positions = inject(Positions);
  private readonly tp = inject(TranslatePipe);
  private readonly tries = inject(Tries);

  /** The newest first. */
  readonly locationHistory = signal<readonly OwnPosition[]>([]);
  /** Why there is no new one. */
  readonly failure = signal<PositionFailure | undefined>(undefined);

  private stopSource?: (() => void) | undefined;
  /** Of the call whose followers get the positions. */
  private sessionId?: string | undefined;
  private waiting?: OwnPosition | undefined;
  private isSending = false;

  constructor() {
    inject(SessionService).ended.subscribe(() => {
      this.stop();
      this.locationHistory.set([]);
      this.failure.set(undefined);
    });
  }

  /** One position, also while none are followed. Fails with a `PositionFailure`. */
  async getCurrentLocation(): Promise<OwnPosition> {
    try {
      return this.logLocation(await this.positions.current());
    } catch (failure) {
      this.failure.set(failure as PositionFailure);
      throw failure;
    }
  }

  start(): void {
    const notice = { title: this.tp.transform('FOLLOW_ME_HOME'), text: this.tp.transform('TRACKING_SESSION_STARTED') };
    this.stopSource ??= this.positions.follow(
      notice,
      fix => this.logLocation(fix),
      failure => this.failure.set(failure),
    );
  }

  /** From now on the group may know them. */
  startLocationUpload(sessionId: string): void {
    this.sessionId = sessionId;
    void this.upload();
  }

  stop(): void {
    this.stopSource?.();
    this.stopSource = undefined;
    this.sessionId = undefined;
    this.waiting = undefined;
  }

  private logLocation({ time, ...place }: Fix): OwnPosition {
    const position = { ...place, timeStamp: new Date(this.trueTime(time)).toISOString() };
    this.failure.set(undefined);
    this.locationHistory.update(history => [position, ...history].slice(0, KEPT));
    if (this.stopSource) {
      this.waiting = position;
      void this.upload();
    }
    return position;
  }

  /** Some phones stamp with their own clock, others with the satellites' time, which needs no correction. */
  private trueTime(time: number): number {
    const now = this.connection.now();
    const corrected = time + now - Date.now();
    return Math.min(now, Math.max(...[time, corrected].filter(time => time <= now), Math.min(time, corrected)));
  }

  /** One after the other. What couldn't be sent is replaced by the newest one. */
  private async upload(): Promise<void> {
    if (this.isSending) return;
    this.isSending = true;
    const isWanted = () => !!this.sessionId && !!this.waiting;
    while (isWanted()) {
      await this.tries.until(isWanted, async () => {
        const [position, sessionId] = [this.waiting!, this.sessionId!];
        const id = crypto.randomUUID();
        await this.documents.set('Locations', id, { ...position, sessionId, id });
        if (this.waiting === position) this.waiting = undefined;
      });
      await new Promise(resolve => setTimeout(resolve, PACE));
    }
    this.isSending = false;
  }
}
