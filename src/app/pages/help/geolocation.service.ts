import { Injectable, inject, signal } from '@angular/core';
import { BackgroundDocuments } from '#platform/network/background-documents';
import { Connection } from '#platform/network/connection';
import { Positions, type Fix, type PositionFailure } from '#platform/phone/positions';
import { SessionService } from '#core/accounts/session.service';
import { LoggerService } from '#core/screen/logger.service';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { LocationRecord } from './help-records.ts';

/** Where this phone was, and when. */
export type OwnPosition = Pick<LocationRecord, 'latitude' | 'longitude' | 'rotation' | 'timeStamp'>;

/** How many positions the map shows: the newest, and the faint trail behind it. */
const KEPT = 3;
/** Milliseconds between two positions that the group gets. */
const PACE = 3000;

/** The positions of this phone: for its own map, and for those who follow a call for help. */
@Injectable({ providedIn: 'root' })
export class GeolocationService {
  private readonly connection = inject(Connection);
  private readonly documents = inject(BackgroundDocuments);
  private readonly logger = inject(LoggerService);
  private readonly positions = inject(Positions);
  private readonly tp = inject(TranslatePipe);

  /** The newest first. */
  readonly locationHistory = signal<readonly OwnPosition[]>([]);
  /** Why there is no new position. */
  readonly failure = signal<PositionFailure | undefined>(undefined);

  /** This phone tells its position only while the app is open, not in a pocket. */
  readonly isLimited = signal(false);

  /** At the moment the positions don't reach those who follow the person. */
  readonly isUnsent = signal(false);

  private stopSource?: (() => void) | undefined;
  /** Id of the call whose followers get the positions. */
  private sessionId?: string | undefined;
  private waiting?: OwnPosition | undefined;
  private isSending = false;
  /** When the latest try to send a position began. */
  private tried = 0;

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
      isLimited => this.isLimited.set(isLimited),
    );
  }

  /** From now on the group gets the positions. */
  startLocationUpload(sessionId: string): void {
    this.sessionId = sessionId;
    void this.upload();
  }

  stop(): void {
    this.stopSource?.();
    this.stopSource = undefined;
    this.sessionId = undefined;
    this.waiting = undefined;
    this.isUnsent.set(false);
    this.isLimited.set(false);
  }

  /** Takes in a new position: for the map and, while the phone is followed, for the group. */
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

  /**
   * One position at a time; one that couldn't be sent gives way to the newest. Each new position starts a try by itself, because
   * timers hardly run while the phone is in a pocket.
   */
  private async upload(): Promise<void> {
    const { waiting: position, sessionId } = this;
    if (!position || !sessionId || this.isSending || Math.abs(Date.now() - this.tried) < PACE) return; // a clock may be set back
    this.isSending = true;
    this.tried = Date.now();
    const id = crypto.randomUUID();
    try {
      await this.documents.set('Locations', id, { ...position, sessionId, id });
      this.isUnsent.set(false);
      if (this.waiting === position) this.waiting = undefined;
    } catch (error) {
      if (!this.isUnsent()) void this.logger.handleError(error);
      this.isUnsent.set(this.sessionId === sessionId);
    }
    this.isSending = false;
    setTimeout(() => void this.upload(), PACE);
  }
}
