import { Injectable, inject } from '@angular/core';
import type { Observable } from 'rxjs';
import type * as z from 'zod/mini';
import { Documents, type Answer } from '#platform/network/documents';
import type * as Schemas from './zwave-schemas.ts';

/** The number of a node in its network, as the mirror holds it: only compared and passed on. */
export type NodeId = string | number;

/** A gateway without a record was never installed. */
export interface ZwaveGatewayRecord {
  installationStatus?: { installed?: boolean; inProgress?: boolean; pending?: boolean; error?: boolean };
}

export type ZwaveInterfaceType = 'SWITCH_BINARY' | 'DOOR_LOCK';

export type ZwaveDeviceRecord = z.output<typeof Schemas.ZwaveDeviceRecord>;
export type ZwaveEventRecord = z.output<typeof Schemas.ZwaveEventRecord>;
export type { ZwaveInterfaces } from './zwave-schemas.ts';

export type ZwaveEventType = 'REQUEST_RESPONSE' | 'ADD_DEVICE' | 'REMOVE_DEVICE';

type Live<T> = Observable<Answer<T>>;
const gatewayOf = (panelId: string) => `gw-${panelId}`;
const folder = (panelId: string, part: 'devices' | 'events') => `ZwaveData/${gatewayOf(panelId)}/${part}`;

/** The backend's mirror of the panels' Z-Wave gateways. All that the app may change in it are the devices' names. */
@Injectable({ providedIn: 'root' })
export class ZwaveDataService {
  private readonly documents = inject(Documents);

  getZWaveInfo(panelId: string): Live<ZwaveGatewayRecord> {
    return this.documents.liveRecord('ZwaveData', gatewayOf(panelId));
  }

  getZwaveDevicesBySystemId(panelId: string): Live<ZwaveDeviceRecord> {
    return this.documents.live(folder(panelId, 'devices'), { where: [['removed', '!=', true]] });
  }

  getZwaveDeviceBySystemAndDeviceId(panelId: string, deviceId: NodeId): Live<ZwaveDeviceRecord> {
    return this.documents.live(folder(panelId, 'devices'), {
      where: [
        ['removed', '!=', true],
        ['data.id', '==', deviceId],
      ],
    });
  }

  /** The events of one request, of whatever kind. */
  getEventBySystemAndId(panelId: string, requestId: string): Live<ZwaveEventRecord> {
    return this.documents.live(folder(panelId, 'events'), { where: [['id', '==', requestId]] });
  }

  /** The newest one: of the interface `ifd`, whatever request it answers; only when `ifd` is null, of the request. */
  getZwaveEventsBySystemId(panelId: string, type: ZwaveEventType, ifd: string | null, requestId?: string): Live<ZwaveEventRecord> {
    return this.documents.live(folder(panelId, 'events'), {
      where: [['type', '==', type], ifd === null ? ['id', '==', requestId] : ['data.request.data.ifd', '==', ifd]],
      order: '-created',
      limit: 1,
    });
  }

  /** Also works for a device that was removed: its record stays, and is only marked. */
  updateDeviceName(panelId: string, documentId: string, name: string): Promise<void> {
    return this.documents.update(folder(panelId, 'devices'), documentId, { name });
  }
}
