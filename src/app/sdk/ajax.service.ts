import { Injectable, inject } from '@angular/core';
import { SdkService } from './sdk.service.ts';

/** Pictures of a hub's rooms and groups. */
@Injectable({ providedIn: 'root' })
export class AjaxService {
  private readonly sdk = inject(SdkService);

  updateRoomOrGroupImage(token: string, userId: string, hubId: string, id: string, file: Blob, isGroup: boolean): Promise<unknown> {
    const body = { userId, hubId, image: file };
    return isGroup ? this.sdk.groupUpdateImage({ token, body: { ...body, groupId: id } }) : this.sdk.roomUpdateImage({ token, body: { ...body, roomId: id } });
  }
}
