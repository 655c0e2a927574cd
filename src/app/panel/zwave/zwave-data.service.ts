import { Injectable, inject } from '@angular/core';
import type { Observable } from 'rxjs';
import { Documents, type Answer } from '#platform/documents';

/** The number of a node in its network, as the mirror holds it: only compared and passed on. */
export type NodeId = string | number;

/** A gateway without a record was never installed. */
export interface ZwaveGatewayRecord {
  installationStatus?: { installed?: boolean; inProgress?: boolean; pending?: boolean; error?: boolean };
}

export type ZwaveInterfaceType = 'SWITCH_BINARY' | 'DOOR_LOCK';

interface Interface {
  /** By it the interface is commanded. */
  id: string;
}

/** What a node reported last. `utime` tells when; "0": it doesn't answer. */
export interface ZwaveInterfaces {
  SWITCH_BINARY?: Interface & { zwif_switch_get_passiv?: { switch?: { state?: string; utime?: string } } };
  DOOR_LOCK?: Interface & { zwif_dlck_get_passiv?: { dlck_op?: { mode?: string; cond?: string; utime?: string } } };
  METER?: Interface & { zwif_meter_get_passiv?: { meter?: { value?: string; unit?: string } }[] };
  BATTERY?: Interface & { zwif_battery_get_passiv?: { battery?: { level?: string; utime?: string } } };
}

export interface ZwaveDeviceRecord {
  /** Of the document. */
  id: string;
  name?: string;
  data: { id: NodeId; endpoints?: { interfaces?: ZwaveInterfaces }[] };
}

/** What became of a request to the gateway. */
export interface ZwaveEventRecord {
  /** Of the document, not of the request. */
  id: string;
  data: { status?: string; device_id?: NodeId; request?: { data?: { value?: number; mode?: number } } };
}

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

  /** Whatever kind of event answers the request. */
  getEventBySystemAndId(panelId: string, requestId: string): Live<ZwaveEventRecord> {
    return this.documents.live(folder(panelId, 'events'), { where: [['id', '==', requestId]] });
  }

  /** The newest one: of a request or, where that has no id, of an interface. */
  getZwaveEventsBySystemId(panelId: string, type: ZwaveEventType, ifd: string | null, requestId?: string): Live<ZwaveEventRecord> {
    return this.documents.live(folder(panelId, 'events'), {
      where: [['type', '==', type], ifd === null ? ['id', '==', requestId] : ['data.request.data.ifd', '==', ifd]],
      order: '-created',
      limit: 1,
    });
  }

  /** Fails when the device has gone. */
  updateDeviceName(panelId: string, documentId: string, name: string): Promise<void> {
    return this.documents.update(folder(panelId, 'devices'), documentId, { name });
  }
}
