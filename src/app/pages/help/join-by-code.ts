import { Injectable, inject } from '@angular/core';
import { Store } from '#platform/store';
import { EncryptionService } from '#core/accounts/encryption.service';
import { panelPath } from '#core/accounts/panel-key';
import { LoggerService } from '#core/screen/logger.service';
import { Navigation } from '#core/screen/navigation';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { ScanService } from '#ui/fields/scan.service';
import { FirebaseChatService } from './chat.service.ts';
import type { ChatRoomRecord, Member } from './help-records.ts';
import { Helping } from './helping.ts';
import { MemberService } from './member.service.ts';

const SERVICE = 'zadazo-ra-zeru';
/** Stands in the codes of the cameras' page, which people scan here, too. */
const CAMERAS = 'dahua-devices';

/** What the code of a group says, before it is encrypted. */
export const joinCodeOf = ({ id }: ChatRoomRecord, { email }: Member): string => [id, email, SERVICE, SERVICE].join(';');

/** One person shows a code, another one scans it and is then in the same group. */
@Injectable({ providedIn: 'root' })
export class JoinByCode {
  private readonly chat = inject(FirebaseChatService);
  private readonly encryption = inject(EncryptionService);
  private readonly helping = inject(Helping);
  private readonly logger = inject(LoggerService);
  private readonly members = inject(MemberService);
  private readonly navigation = inject(Navigation);
  private readonly scanner = inject(ScanService);
  private readonly store = inject(Store);
  private readonly tp = inject(TranslatePipe);

  /** Scans a code, and leads to the page of the open panel that it is for. */
  async scan(panelKey: string): Promise<void> {
    const code = await this.scanner.scan();
    if (code === undefined) return;
    const [id, inviter, service] = (await this.encryption.decrypt(code)).split(';');
    const isJoined = service === SERVICE && !!id && (await this.join(id));
    if (!isJoined && service !== CAMERAS) return this.logger.say('INVALID_CODE', 2000, 'top');
    if (isJoined) this.logger.showToast(`${this.tp.transform('JOINED_GROUP_OF')} ${inviter}`, 2500, 'top');
    await this.navigation.toRoot(panelPath(panelKey, isJoined ? SERVICE : CAMERAS));
  }

  /** False when there is no such group. Who has called for help stays with the group that was called. */
  private async join(id: string): Promise<boolean> {
    const room = await this.chat.getChatRoomById(id);
    if (!room) return false;
    await this.chat.addParticipant(room, (await this.members.current()).email);
    if (await this.store.get('my_session_id')) return true;
    if ((await this.store.get('assistedSession'))?.roomId !== id) await this.helping.giveBack();
    await this.store.set('selectedRoom', id);
    return true;
  }
}
