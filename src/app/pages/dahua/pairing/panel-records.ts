import { Injectable, inject } from '@angular/core';
import { AccountService } from '#core/accounts/account.service';
import { InvitationService } from '#core/homes/invitation.service';
import { FirebaseService } from '#core/records/firebase.service';
import { LoggerService } from '#core/screen/logger.service';

/** What the records of the panels tell about a new camera. */
@Injectable()
export class PanelRecords {
  private readonly account = inject(AccountService);
  private readonly firebase = inject(FirebaseService);
  private readonly invitations = inject(InvitationService);
  private readonly logger = inject(LoggerService);

  /** The panels that list the camera. */
  panelsOf(camera: string): Promise<string[]> {
    return this.firebase.getPanelsOfCamera(camera);
  }

  /** Whether no panel lists the camera, or none but those that the person uses, also as somebody's guest. */
  async isFree(camera: string): Promise<boolean> {
    const panels = await this.panelsOf(camera);
    if (!panels.length) return true;
    const user = await this.account.current();
    const own = (await this.invitations.systemsOf(user!.email)).map(({ serialNumber }) => serialNumber);
    return panels.every(panel => own.includes(panel.toUpperCase()));
  }

  /** The own network of a PowerManage panel, if it has one: a help for phones without a network. */
  async panelWifi(serial: string): Promise<{ ssid: string; password: string } | undefined> {
    const system = await this.invitations.findSystem(serial).catch(error => this.logger.tell(error));
    const { panelSSID: ssid, panelPassword: password } = system ?? {};
    return ssid && password ? { ssid, password } : undefined;
  }
}
