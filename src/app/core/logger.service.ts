import { Injectable, Injector, inject } from '@angular/core';
import type { HttpFailure } from '#platform/http-request';
import { AppLog } from './app-log.ts';
import type { Message } from './markup.ts';
import { Overlays, type ToastColor } from './overlays.ts';
import { SessionService, type OpenPanel } from './session.service.ts';
import { TranslatePipe } from './translate.pipe.ts';
import type { TextKey } from './translate.service.ts';
import type { VendorSessions } from './vendor-sessions.ts';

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

  showToast(message: Message, duration?: number, position?: 'top' | 'bottom', color?: ToastColor): void {
    this.overlays.showToast(message, duration, position, color);
  }

  presentLoading(message?: string): Promise<void> {
    return this.overlays.presentLoading(message);
  }

  dismissLoading(): Promise<void> {
    return this.overlays.dismissLoading();
  }

  /** True for "YES" or "OK". */
  presentConfirmALert(header: string, message?: Message, okOnly?: boolean, subHeader?: string): Promise<boolean> {
    return this.overlays.presentConfirmALert(header, message, okOnly, subHeader);
  }

  closeModal(): Promise<void> {
    return this.overlays.closeModal();
  }

  addLogItem(title: string, subtitle?: unknown, type?: 'info' | 'error'): Promise<void> {
    return this.log.add(title, subtitle, type);
  }

  /** Logs a failure; shows it only when asked to. */
  async handleError(err: unknown, showAlert = false, overrideMessage?: string): Promise<void> {
    const message = messageOf(err) ?? this.tp.transform('SOMETHING_WRONG');
    void this.log.add(message, err, 'error');
    if (!showAlert) return;
    const { code, header, error } = reported(err);
    const inner = typeof error === 'object' && error !== null ? (error as { error_message?: unknown; error?: unknown }) : undefined;
    const detail = inner ? inner.error_message || inner.error || this.tp.transform('SOMETHING_WRONG') : message;
    await this.overlays.showAlert(shown(code || header || this.tp.transform('ERROR')), overrideMessage || shown(detail));
  }

  /** Logs a failure and tells it, unless people know already. */
  async tell(error: unknown, text: TextKey = 'SOMETHING_WRONG', duration = 2500): Promise<void> {
    await this.handleError(error);
    this.showToast(this.tp.transform(text), duration);
  }

  // ── Vendors' sessions; loaded when one is first needed ──

  /** Says what a hub's cloud refused, and ends its session when it is over. */
  async handleAjaxError(err: unknown): Promise<void> {
    await (await this.sessions()).handleAjaxError(err);
  }

  async ajaxTokenExpired(reason?: string): Promise<void> {
    await (await this.sessions()).ajaxTokenExpired(reason);
  }

  async sessionExpired(uToken?: string | null, sToken?: string | null): Promise<void> {
    await (await this.sessions()).sessionExpired(uToken, sToken);
  }

  /**
   * For every failed call of an open panel's vendor: logs it, and ends a session that couldn't be renewed. A hub's refusals are
   * also told to the user; what other vendors refused, the page tells. Answers whether there is nothing more to say.
   */
  async handlePanelError(panel: OpenPanel, err: unknown): Promise<boolean> {
    const open = await this.session.openPanel();
    if (open && (open.type !== panel.type || open.id !== panel.id)) {
      await this.handleError(err); // people look at another home by now
      return true;
    }
    if (panel.type === 'ajax') {
      await this.handleAjaxError(err);
      return true;
    }
    await this.handleError(err);
    if (!(err as HttpFailure | undefined)?.isSessionOver) return false;
    if (panel.type === 'tyco') await this.sessionExpired(panel.tyco.uToken, panel.tyco.sToken);
    else await (await this.sessions()).crowTokenExpired();
    return true;
  }

  /** Returns to the list of systems when the back office ends the contract of the open one. */
  async watchSystem(serial: string): Promise<void> {
    (await this.sessions()).watchSystem(serial);
  }

  async systemUnsub(serial?: string): Promise<void> {
    (await this.sessions()).systemUnsub(serial);
  }

  private async sessions(): Promise<VendorSessions> {
    const { VendorSessions } = await import('./vendor-sessions.ts');
    return this.injector.get(VendorSessions);
  }
}

const reported = (err: unknown): Reported => (typeof err === 'object' && err !== null ? err : {});

/** What a failure says of itself. */
export function messageOf(err: unknown): unknown {
  const { msg, message, data, error } = reported(err);
  return msg || message || data || error || err || undefined;
}

const shown = (value: unknown): string => (typeof value === 'string' ? value : JSON.stringify(value));
