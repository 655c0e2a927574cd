import { Injectable, Injector, inject } from '@angular/core';
import { distinctUntilChanged, filter, firstValueFrom, map, skip, takeUntil, type Subscription } from 'rxjs';
import * as z from 'zod/mini';
import { listOf, text } from '#core/list-of';
import { Device } from '#platform/device';
import { isRefused } from '#platform/documents';
import { Push, type PushChannel } from '#platform/push';
import { Store } from '#platform/store';
import { AccountService } from './account.service.ts';
import { AppLog } from './app-log.ts';
import { AuthService } from './auth.service.ts';
import { FirebaseService } from './firebase.service.ts';
import { Homes } from './homes.ts';
import { InvitationService, hasJoined, isMember } from './invitation.service.ts';
import { LoggerService } from './logger.service.ts';
import { PushNews } from './push-news.ts';
import { earlierCrow, registered, type PushPanel } from './push-record.ts';
import { PushToken } from './push-token.ts';
import type { SystemRecord } from './records.ts';
import { SessionService } from './session.service.ts';
import { within } from './within.ts';

const CHANNELS: readonly PushChannel[] = [
  { id: 'default_notification_channel', name: 'Push notification', description: 'General notifications' },
  { id: 'doorbell_call_channel', name: 'Doorbell call', description: 'Dahua/IMOU doorbell call notifications', sound: 'doorbell' },
];
const CrowPanels = z.object({ results: listOf(z.object({ name: text, mac: z.string() })) });
/** Milliseconds that the back office gets to tell the user's systems. */
const PATIENCE = 30_000;
const TRY_AGAIN = 60_000;

/** Lets the user's alarms reach this phone. */
@Injectable({ providedIn: 'root' })
export class FcmNotificationService {
  private readonly account = inject(AccountService);
  private readonly auth = inject(AuthService);
  private readonly device = inject(Device);
  private readonly firebase = inject(FirebaseService);
  private readonly homes = inject(Homes);
  private readonly injector = inject(Injector);
  private readonly invService = inject(InvitationService);
  private readonly log = inject(AppLog);
  private readonly logger = inject(LoggerService);
  private readonly news = inject(PushNews);
  private readonly push = inject(Push);
  private readonly pushToken = inject(PushToken);
  private readonly session = inject(SessionService);
  private readonly store = inject(Store);

  /** One registration after the other: each finds what the one before has written. */
  private last: Promise<unknown> = Promise.resolve();
  private listening?: Subscription;
  private following?: Subscription;
  private again?: ReturnType<typeof setTimeout>;
  private hasBegun = false;

  /** When nobody has done it in this run of the app: what arrives would stay unheard. */
  async resume(): Promise<void> {
    if (!this.hasBegun) await this.register();
  }

  /** Whoever is signed in gets alarms on this phone from now on: so it is tried until it works. Resolves after the first try. */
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
      await this.auth.freshIdToken(); // after a new password the backend ends this sign-in here, and a lost phone stays silent
      await this.save(email, await this.push.token(), isOver);
      if (!isOver()) this.follow(email);
    });
  }

  /** Who is removed from a home gets its alarms no more, and who joins one gets them. */
  private follow(email: string): void {
    this.following?.unsubscribe();
    this.following = this.invService
      .getActiveUsersForSystem(email)
      .pipe(
        filter(({ isCurrent }) => isCurrent),
        map(({ records }) => String(records.filter(system => isOf(system, email)).map(({ serialNumber }) => serialNumber))),
        distinctUntilChanged(),
        skip(1), // what has just been registered
        takeUntil(this.session.ended),
      )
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
    await this.last; // which may have asked for it
    if ((await this.store.get('fcm_token')) !== token) await this.register();
  }

  private async save(email: string, token: string, isOver: () => boolean): Promise<void> {
    if (isOver()) return;
    await this.store.set('fcm_token', token);
    await this.saveOrUpdateFCMtoken(email, token, isOver);
  }

  /** Only what was surely read takes something out of the record. Without the back office nothing is written. */
  private async saveOrUpdateFCMtoken(email: string, token: string, isOver: () => boolean): Promise<void> {
    const [records, crow, office] = await Promise.all([this.firebase.getFCMtokenByEmail(email), this.getCrowPanels(email), this.getSystems(email)]);
    const panels = [...(crow ?? records.flatMap(earlierCrow)), ...office];
    const cameras = new Map(await Promise.all(panels.map(async ({ id }) => [id, await this.getDahuaDevices(id)] as const)));
    const { log, device } = this;
    const app = {
      versionNumber: log.versionNumber,
      versionCode: log.appData?.versionCode ?? '',
      packageName: log.appData?.packageName ?? '',
      provider: log.provider ?? 'NO_DATA',
      platform: device.platforms.join(','),
    };
    await this.firebase.saveOrUpdateFCMtoken(email, record => {
      if (isOver()) return undefined;
      const doubles = records.filter(({ id }) => id !== record.id);
      return { ...registered(record, doubles, { token, crow, office, cameras }), ...app };
    });
    // Their tokens and settings stand in the first one now.
    for (const { id } of records.slice(1)) if (!isOver()) await this.firebase.deleteFCMDocumentInDb(id!);
  }

  /** Undefined when Crow's cloud doesn't tell. */
  private async getCrowPanels(email: string): Promise<PushPanel[] | undefined> {
    try {
      const token = await this.store.get('access_token');
      if (!token) return undefined;
      const { SdkService } = await import('#sdk/sdk.service');
      const { results } = CrowPanels.parse(await this.injector.get(SdkService).getPanels({ token }));
      const panels: PushPanel[] = [];
      for (const { mac, name = mac } of results.found)
        if (!(await this.isRemovedFrom(mac, email))) panels.push({ id: mac, name: `${name}-${mac}`, type: 'crow' });
      return panels;
    } catch (error) {
      void this.logger.handleError(error);
      return undefined;
    }
  }

  /**
   * Crow's cloud keeps a home in the account of who was removed from it. But a new code, or the end of a record, takes nobody's
   * alarms away: only who stood in the record before, and now neither there nor at the panel, is surely out.
   */
  private async isRemovedFrom(mac: string, email: string): Promise<boolean> {
    const [system, known] = [await this.invService.findSystem(mac), (await this.store.get('homesOnRecord')) ?? []];
    if (!system || !hasJoined(system, email)) return known.includes(mac) && (await this.homes.ask(mac)) !== 'own';
    if (!known.includes(mac)) await this.store.set('homesOnRecord', [...known, mac]);
    return false;
  }

  private async getSystems(email: string): Promise<PushPanel[]> {
    const answers = this.invService.getActiveUsersForSystem(email).pipe(filter(({ isCurrent }) => isCurrent));
    return panelsOf((await within(PATIENCE, firstValueFrom(answers))).records, email);
  }

  /** Undefined when nobody tells. Of a panel that the back office doesn't know, it tells nothing. */
  private async getDahuaDevices(panel: string): Promise<readonly string[] | undefined> {
    try {
      return (await this.firebase.getDahuaDeviceByPanel(panel))?.devices ?? [];
    } catch (error) {
      if (!isRefused(error)) void this.logger.handleError(error);
      return undefined;
    }
  }
}

/** Who has left a system may still stand among its active users. */
const isOf = ({ users = [], cUserEmail = '' }: SystemRecord, email: string): boolean =>
  [...users, { email: cUserEmail }].some(entry => isMember(entry, { email }));

/** PowerManage panels first, then hubs, under the names that the user gave them. */
const panelsOf = (records: readonly SystemRecord[], email: string): PushPanel[] =>
  (['tyco', 'ajax'] as const).flatMap(type =>
    records
      .filter(system => system.vendorName === type.toUpperCase() && isOf(system, email))
      .map(({ serialNumber: id, users }) => ({ id, name: `${users?.find(user => isMember(user, { email }))?.panelName || id}-${id}`, type })),
  );
