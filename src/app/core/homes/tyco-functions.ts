import { Injectable, inject } from '@angular/core';
import { Http, HttpFailure } from '#platform/network/http';
import { SETTINGS } from '#platform/settings';
import { AuthService } from '#core/accounts/auth.service';
import type { SystemUserEntry } from '#core/records/records';
import { mentions } from '#core/texts/failure-text';

/** What the function `tycoRequests` does for a panel on its PowerManage server, and what it needs for it. */
interface TycoActions {
  GET_SERVER_VERSIONS: { server: string };
  GET_INTERACTIVE_USER: { server: string; email: string };
  ADD_USER_TO_PANEL: { panelId: string; email: string; server: string } & ({ slotId: number } | { userCode: string });
  CREATE_SLOTS_FOR_USERS: { panelId: string; server: string; users: Omit<SystemUserEntry, 'email'>[] };
  CLEAR_ALL_USER_SLOTS: { panelId: string; server: string };
  PROVIDE_CONFIG: { panelId: string; server: string };
  GET_PARTITIONS: { panelId: string };
  REMOVE_USER_FROM_PANEL: { panelId: string; slotId: number; server: string };
  UPDATE_USER_CODE: { panelId: string; server: string; email: string; userSlot: number; newUserCode: string };
}

export interface InteractiveUser {
  pru_email: string;
  pru_status: 'verified' | 'registered' | 'suspended';
}

/** The product's functions for PowerManage panels, which do there what the panels' own servers don't let the app do. */
@Injectable({ providedIn: 'root' })
export class TycoFunctions {
  private readonly auth = inject(AuthService);
  private readonly http = inject(Http);

  /** The newest interface that a server speaks. */
  async getServerVersion(server: string): Promise<number> {
    return newestOf(await this.getServerVersions(server));
  }

  /** All that it speaks; at least one. */
  async getServerVersions(server: string): Promise<string[]> {
    const { rest_versions: versions = [] } = (await this.call('GET_SERVER_VERSIONS', { server }, false)) as { rest_versions?: string[] };
    if (!newestOf(versions)) throw new Error('The server names no version');
    return versions;
  }

  /** A person's account on a server; undefined when there is none. */
  async getInteractiveUser(email: string, server: string): Promise<InteractiveUser | undefined> {
    const { data } = (await this.call('GET_INTERACTIVE_USER', { server, email }, false)) as { data?: { count: number; rows: InteractiveUser[] } };
    if (!data) throw new Error('The reply names no users');
    return data.count > 0 ? data.rows.find(({ pru_email }) => pru_email.toLowerCase() === email.toLowerCase()) : undefined;
  }

  /** Gives a panel its Z-Wave gateway; that takes a while. */
  async installZWave(panelId: string, distributor: string): Promise<void> {
    const idToken = await this.auth.signedInIdToken();
    await this.http.send({
      method: 'POST',
      address: SETTINGS.zwaveInstall,
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${idToken}` },
      body: { json: { action: 'ZWAVE_INSTALL', gatewayId: `gw-${panelId}`, step: 'SCHEDULE', distributor } },
    });
  }

  /** The reply's result. An answer that carries an error, or says anything but "success", is a failure, whatever its HTTP status. */
  async call<Action extends keyof TycoActions>(action: Action, fields: TycoActions[Action], withToken = true): Promise<Record<string, unknown>> {
    const idToken = withToken ? await this.auth.signedInIdToken() : undefined;
    const reply = (await this.http.send({
      method: 'POST',
      address: SETTINGS.tycoReq,
      headers: { 'Content-Type': 'application/json', ...(idToken && { Authorization: `Bearer ${idToken}` }) },
      body: { json: { action, ...fields } },
      timeout: 60_000,
    })) as { data?: Record<string, unknown>; error?: unknown } | undefined;
    if (reply?.error) throw new HttpFailure('The panel was not changed', 200, reply.error);
    if (!reply?.data) throw new HttpFailure('The reply is empty', 200);
    if ((reply.data['status'] ?? 'success') !== 'success') throw new HttpFailure('The panel was not changed', 200, reply.data);
    return reply.data;
  }
}

/** The newest version of a PowerManage server's interface; 0 when none is known. */
export const newestOf = (versions?: readonly string[]): number => Math.max(0, ...(versions ?? []).map(version => Number(version) || 0));

/** The PowerManage panel isn't connected, or doesn't take a code. */
export const hasNotReached = (error: unknown): boolean => mentions(error, 'Failed to upload user slot configuration');
