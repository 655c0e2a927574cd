import type { Server } from '#core/accounts/vendor-sign-in.service';

interface Entry {
  name: string;
  /** Crow: the panel's MAC, as its cloud writes it; otherwise the system's serial. */
  mac: string;
  /** "NotInBOffice" is a Crow panel that the alarm company doesn't know, or hasn't told of yet. */
  contractState: string;
  /** Only Crow tells it. */
  state: 'ONLINE' | 'OFFLINE' | '';
  /** Id of its record in the back office. */
  docId?: string;
}

export type CrowEntry = Entry & { type: 'crow' };
export type TycoEntry = Entry & {
  type: 'tyco';
  docId: string;
  userCode: string;
  server: Server;
  /** The user has joined the system or owns it. Otherwise somebody else has named them, and perhaps a server that is after their password. */
  hasJoined: boolean;
};
export type HubEntry = Entry & { type: 'ajax'; docId: string };

/** One alarm system of the signed-in user. */
export type PanelListEntry = CrowEntry | TycoEntry | HubEntry;

export const hasContract = ({ contractState }: PanelListEntry): boolean => contractState === 'Accepted' || contractState === 'NotInBOffice';
export const canOpen = (entry: PanelListEntry): boolean => hasContract(entry) && entry.state !== 'OFFLINE';
