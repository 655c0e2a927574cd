import { Injectable, Injector, inject } from '@angular/core';
import type { HttpFailure } from '#platform/network/http-request';
import { SessionService, type OpenPanel } from '#core/accounts/session.service';
import { AppLog } from '#core/records/app-log';
import type { VendorSessions } from '#core/signed-in/vendor-sessions';
import { isOffline, meaningOf, type Meanings } from '#core/texts/failure-text';
import type { Message } from '#core/texts/markup';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { Overlays } from './overlays.ts';
import type { ToastColor } from './toasts.ts';

interface Reported {
  code?: unknown;
  header?: unknown;
  msg?: unknown;
  message?: unknown;
  data?: unknown;
  error?: unknown;
}

/** What every page tells the user and the log. A thin front: the work is done by the services behind it. */
@Injectable({ providedIn: 'root' })
export class LoggerService {
  private readonly injector = inject(Injector);
  private readonly log = inject(AppLog);
  private readonly overlays = inject(Overlays);
  private readonly session = inject(SessionService);
  private readonly tp = inject(TranslatePipe);

  private readonly logged = new WeakSet<object>();
  /** Failures that people know of. */
  private readonly told = new WeakSet<object>();

  showToast(message: Message, duration?: number, position?: 'top' | 'bottom', color?: ToastColor): void {
    this.overlays.showToast(message, duration, position, color);
  }

  /** A text of the app. */
  say(text: TextKey, duration?: number, position?: 'top' | 'bottom', color?: ToastColor): undefined {
    this.showToast(this.tp.transform(text), duration, position, color);
  }

  presentLoading(message?: string): Promise<void> {
    return this.overlays.presentLoading(message);
  }

  async dismissLoading(): Promise<void> {
    await this.overlays.dismissLoading();
  }

  /** True for "YES" or "OK". */
  presentConfirmALert(header: string, message?: Message, okOnly?: boolean, subHeader?: string): Promise<boolean> {
    return this.overlays.presentConfirmALert(header, message, okOnly, subHeader);
  }

  /** Closes every open modal. */
  closeModal(): Promise<void> {
    return this.overlays.closeModal();
  }

  addLogItem(title: string, subtitle?: unknown, type?: 'info' | 'error'): Promise<void> {
    return this.log.add(title, subtitle, type);
  }

  /**
   * Tells people that something they wanted has failed: with `text` or, without one, in general words, which also say when only the
   * connection is missing. Silent when they know of this failure already, because its reason was told where it was noticed.
   */
  tell(err: unknown, text: TextKey = 'SOMETHING_WRONG', duration = 2000, position?: 'top' | 'bottom'): undefined {
    void this.handleError(err);
    if (this.isTold(err)) return;
    this.markTold(err);
    if (text === 'SOMETHING_WRONG' && isOffline(err)) this.showToast(this.tp.transform('FAILED_CONNECT'), Math.max(duration, 3000), position);
    else this.showToast(this.tp.transform(text), duration, position);
  }

  /** Tells it in the first of these words that fit. */
  explain(err: unknown, words: Meanings, position?: 'top' | 'bottom'): undefined {
    const { text, duration } = meaningOf(err, words);
    this.tell(err, text, duration, position);
  }

  isTold(err: unknown): boolean {
    return isObject(err) && this.told.has(err);
  }

  markTold(err: unknown): void {
    if (isObject(err)) this.told.add(err);
  }

  /** Logs a failure, once; shows it only when asked to. */
  async handleError(err: unknown, showAlert = false, overrideMessage?: string): Promise<void> {
    const message = messageOf(err) ?? this.tp.transform('SOMETHING_WRONG');
    if (!isObject(err) || !this.logged.has(err)) void this.log.add(message, err, 'error');
    if (isObject(err)) this.logged.add(err);
    if (!showAlert) return;
    const { code, header, error } = reported(err);
    const inner = typeof error === 'object' && error !== null ? (error as { error_message?: unknown; error?: unknown }) : undefined;
    const reason = isOffline(err) ? this.tp.transform('FAILED_CONNECT') : message;
    const detail = inner ? inner.error_message || inner.error || this.tp.transform('SOMETHING_WRONG') : reason;
    await this.overlays.showAlert(shown(code || header || this.tp.transform('ERROR')), overrideMessage || shown(detail));
  }

  // ── Vendors' sessions; loaded when one is first needed ──

  /** Outside an open hub: says what its cloud refused, and ends its session when it is over. */
  async handleAjaxError(err: unknown): Promise<void> {
    if (await this.explainHub(err)) void this.handleError(err);
    else this.tell(err);
  }

  async ajaxTokenExpired(reason?: string): Promise<void> {
    await (await this.sessions()).ajaxTokenExpired(reason);
  }

  async sessionExpired(uToken?: string | null, sToken?: string | null): Promise<void> {
    await (await this.sessions()).sessionExpired(uToken, sToken);
  }

  /**
   * For every failed call of an open panel's vendor: logs it, tells the reason that a hub's cloud gave, and ends a session that
   * couldn't be renewed. Answers whether there is nothing more to say.
   */
  async handlePanelError(panel: OpenPanel, err: unknown): Promise<boolean> {
    void this.handleError(err);
    const open = await this.session.openPanel();
    const isElsewhere = !!open && (open.type !== panel.type || open.id !== panel.id);
    if (isElsewhere)
      this.markTold(err); // it concerns nobody who looks at another home
    else if (panel.type === 'ajax') await this.explainHub(err);
    else if ((err as HttpFailure | undefined)?.isPanelGone) {
      await this.leavePanel(panel);
      this.markTold(err);
    } else if ((err as HttpFailure | undefined)?.isSessionOver) {
      if (panel.type === 'tyco') await this.sessionExpired(panel.tyco.uToken, panel.tyco.sToken);
      else await (await this.sessions()).crowTokenExpired();
      this.markTold(err);
    }
    return this.isTold(err);
  }

  /** For a panel that its cloud has deleted, or no longer opens to this person. */
  async leavePanel(panel: OpenPanel): Promise<void> {
    await (await this.sessions()).leavePanel(panel);
  }

  private async explainHub(err: unknown): Promise<boolean> {
    const isTold = this.isTold(err) || (await (await this.sessions()).explainHub(err));
    if (isTold) this.markTold(err);
    return isTold;
  }

  /** Returns to the list of systems when the back office ends the contract of the open one, or the user is removed from it. */
  async watchSystem(serial: string): Promise<void> {
    (await this.sessions()).watchSystem(serial);
  }

  async systemUnsub(serial?: string): Promise<void> {
    (await this.sessions()).systemUnsub(serial);
  }

  private async sessions(): Promise<VendorSessions> {
    const { VendorSessions } = await import('#core/signed-in/vendor-sessions');
    return this.injector.get(VendorSessions);
  }
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;
const reported = (err: unknown): Reported => (isObject(err) ? err : {});

/** What a failure says of itself. */
function messageOf(err: unknown): unknown {
  const { msg, message, data, error } = reported(err);
  return msg || message || data || error || err || undefined;
}

const shown = (value: unknown): string => (typeof value === 'string' ? value : JSON.stringify(value));
