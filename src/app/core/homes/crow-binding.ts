import * as z from 'zod/mini';
import { anyText, text } from '#core/records/list-of';
import type { SdkService } from '#sdk/sdk.service';

/** What the record of a panel tells of how an account gives orders there: as which user, whose code Crow's cloud keeps. */
export const CrowBinding = z.object({ panel_user: anyText, remote_access_password: text });

interface Access {
  mac: string;
  user_code: string;
  remote_access_password: string | undefined;
}

/** Gives Crow's cloud the person's new code for a panel that is in their account already: it stays there after a removal, with the old code. */
export async function renewBinding(sdk: SdkService, token: string, { mac, user_code: userCode, remote_access_password }: Access): Promise<void> {
  const binding = CrowBinding.parse(await sdk.getPanelById({ token, control_panel_mac: mac }));
  const remote_access_pw = remote_access_password || binding.remote_access_password;
  await sdk.modifyCrowPanelUser({ token, body: { mac, remote_access_pw, userCode, user_id: binding.panel_user } });
}
