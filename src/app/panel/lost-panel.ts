import * as z from 'zod/mini';
import type { OpenPanel } from '#core/accounts/session.service';
import { type Gathered } from '#core/reading/load';
import { flag, text } from '#core/records/list-of';
import { KnownFailure } from '#core/texts/failure-text';
import type { SdkService } from '#sdk/sdk.service';
import type { AjaxHub } from './hub/hub-records.ts';

type Tyco = Extract<OpenPanel, { type: 'tyco' }>['tyco'];
type Crow = Extract<OpenPanel, { type: 'crow' }>['crow'];

/** Older servers call it `is_connected`. */
const Connection = z.object({ connected: flag, is_connected: flag });
const CrowPanel = z.object({ name: text, state: text });

/** The vendor's cloud has no connection to the panel, and goes on telling what it last knew. For hubs see `isLostHub`. */
export async function isLost(sdk: SdkService, panel: OpenPanel): Promise<boolean> {
  if (panel.type === 'crow') return (await readCrowPanel(sdk, panel.crow)).isLost;
  return panel.type === 'tyco' && isLostByTyco(sdk, panel.tyco);
}

export async function readCrowPanel(sdk: SdkService, crow: Crow): Promise<{ name: string; isLost: boolean }> {
  const { name, state } = CrowPanel.parse(await sdk.getPanelById(crow));
  return { name: name ?? '', isLost: state === 'OFFLINE' };
}

async function isLostByTyco(sdk: SdkService, tyco: Tyco): Promise<boolean> {
  const { connected, is_connected } = Connection.parse(await sdk.getTycoPanelStatusTyco(tyco));
  return (connected ?? is_connected) === false;
}

/** The hub's cloud has no connection to the hub. */
export const isLostHub = (hub: AjaxHub | undefined): boolean => hub?.activeChannels?.length === 0;

/** Fails for an empty list of a panel that isn't connected: what its server keeps may be old, so "none" isn't sure. */
export async function sureOfNone<T>(list: Gathered<T[]>, sdk: SdkService, panel: Tyco): Promise<Gathered<T[]>> {
  if (!list.found.length && (await isLostByTyco(sdk, panel))) throw new KnownFailure('The panel is not connected', 'PANEL_NOT_CONNECTED');
  return list;
}
