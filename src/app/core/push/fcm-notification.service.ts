import { Injectable, inject } from '@angular/core';
import { takeUntil, type Subscription } from 'rxjs';
import { Device } from '#platform/phone/device';
import { Push, type PushChannel } from '#platform/phone/push';
import { Store } from '#platform/store';
import { AccountService } from '#core/accounts/account.service';
import { AuthService } from '#core/accounts/auth.service';
import { SessionService } from '#core/accounts/session.service';
import { AppLog } from '#core/records/app-log';
import { FirebaseService } from '#core/records/firebase.service';
import { LoggerService } from '#core/screen/logger.service';
import { AlarmSources } from './alarm-sources.ts';
import { PushNews } from './push-news.ts';
import { registered } from './push-record.ts';
import { PushToken } from './push-token.ts';

const CHANNELS: readonly PushChannel[] = [
  { id: 'default_notification_channel', name: 'Push notification', description: 'General notifications' },
  { id: 'doorbell_call_channel', name: 'Doorbell call', description: 'Dahua/IMOU doorbell call notifications', sound: 'doorbell' },
];
/** Milliseconds. */
const TRY_AGAIN = 60_000;

/** Lets the user's alarms reach this phone. */
@Injectable({ providedIn: 'root' })
export class FcmNotificationService {
  private readonly account = inject(AccountService);
  private readonly auth = inject(AuthService);
  private readonly device = inject(Device);
  private readonly firebase = inject(FirebaseService);
  private readonly log = inject(AppLog);
  private readonly logger = inject(LoggerService);
  private readonly news = inject(PushNews);
  private readonly push = inject(Push);
  private readonly pushToken = inject(PushToken);
  private readonly session = inject(SessionService);
  private readonly sources = inject(AlarmSources);
  private readonly store = inject(Store);

  /** One registration after the other: each finds what the one before has written. */
  private last: Promise<unknown> = Promise.resolve();
  private listening?: Subscription;
  private following?: Subscription;
  private again?: ReturnType<typeof setTimeout>;
  private hasBegun = false;

  /** Registers the phone unless that has begun since the app started: before, nobody follows its token and the user's homes. */
  async resume(): Promise<void> {
    if (!this.hasBegun) await this.register();
  }

  /** Whoever is signed in gets alarms on this phone from now on: so it is tried until it works, unless they want no messages. Resolves after the first try. */
  async register(isFirst = true): Promise<void> {
    this.hasBegun = true;
    clearTimeout(this.again);
    try {
      const user = await this.account.current();
      if (user) await this.initFCM(user.email);
    } catch (error) {
      if (isFirst) void this.logger.handleError(error);
      clearTimeout(this.again);
      if ((error as Error).message !== 'NO_PERMISSION') this.again = setTimeout(() => void this.register(false), TRY_AGAIN);
    }
  }

  /**
   * Registers the phone for who is signed in now, with all panels and cameras of that person. Does nothing in a browser, nor
   * when the session ends meanwhile. Fails with "NO_PERMISSION" when the user wants no messages.
   */
  initFCM(email: string): Promise<void> {
    return this.inTurn(async isOver => {
      if (!this.device.isNative) return;
      await this.pushToken.release(); // what still is another person's
      if (!(await this.push.requestPermission())) throw new Error('NO_PERMISSION');
      if (isOver()) return;
      await this.news.listen();
      this.followToken();
      // Old phones have no channels, and show the messages all the same.
      if (this.device.platform === 'android')
        for (const channel of CHANNELS) await this.push.createChannel(channel).catch(error => this.logger.handleError(error));
      await this.save(email, await this.push.token(), isOver);
    });
  }

  /** Who is removed from a home gets its alarms no more, and who joins one gets them. */
  private follow(email: string, crowHomes: readonly string[]): void {
    this.following?.unsubscribe();
    this.following = this.sources
      .changes(email, crowHomes)
      .pipe(takeUntil(this.session.ended))
      .subscribe({ next: () => void this.register(), error: error => void this.logger.handleError(error) });
  }

  private inTurn(work: (isOver: () => boolean) => Promise<void>): Promise<void> {
    const { ends } = this.session;
    const isOver = () => this.session.ends !== ends;
    const mine = this.last.then(async () => void (isOver() || (await work(isOver))));
    this.last = mine.catch(() => undefined);
    return mine;
  }

  /** The phone may get another one at any time. */
  private followToken(): void {
    this.listening?.unsubscribe();
    this.listening = this.push.tokens
      .pipe(takeUntil(this.session.ended))
      .subscribe({ next: token => void this.replaceToken(token), error: error => void this.logger.handleError(error) });
  }

  private async replaceToken(token: string): Promise<void> {
    await this.last; // a registration may have asked for this token, and stores it
    if ((await this.store.get('fcm_token')) !== token) await this.register();
  }

  /** Only what was surely read takes something out of the record. Without the back office nothing is written. */
  private async save(email: string, token: string, isOver: () => boolean): Promise<void> {
    if (isOver()) return;
    await this.store.set('fcm_token', token);
    const records = await this.firebase.getFCMtokenByEmail(email);
    const { found, doubt } = await this.sources.find(email, records);
    const { log, device } = this;
    const app = {
      versionNumber: log.versionNumber,
      versionCode: log.appData?.versionCode ?? '',
      packageName: log.appData?.packageName ?? '',
      provider: log.provider ?? 'NO_DATA',
      platform: device.platforms.join(','),
    };
    // Finding the panels has taken a while. This fails if the backend has ended the sign-in meanwhile: after a new password a lost phone
    // must stay silent, and the record of a deleted account must not come back, or whoever gets its address later gets these alarms.
    await this.auth.freshIdToken();
    await this.firebase.saveOrUpdateFCMtoken(email, record => {
      if (isOver()) return undefined;
      const doubles = records.filter(({ id }) => id !== record.id);
      return { ...registered(record, doubles, { token, ...found }), ...app };
    });
    // Their tokens and settings stand in the first one now.
    for (const { id } of records.slice(1)) if (!isOver()) await this.firebase.deleteFCMDocumentInDb(id!);
    if (!isOver()) this.follow(email, found.homesOnRecord);
    if (doubt) throw doubt; // so it is tried again
  }
}
