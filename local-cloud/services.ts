import { automation } from './automation/automation.ts';
import { backoffice } from './backoffice/backoffice.ts';
import { cameras } from './cameras/cameras.ts';
import { crow } from './crow/crow.ts';
import { functions } from './functions/functions.ts';
import { hub } from './hub/hub.ts';
import { maps } from './maps/maps.ts';
import { nexa } from './nexa/nexa.ts';
import { powermanage } from './powermanage/powermanage.ts';
import { push } from './push/push.ts';
import { providers } from './pages/provider-sign-in.ts';
import type { Service, Surroundings } from './service.ts';

/** In the order of their creation: each may use those before it. */
export const SERVICES: ((surroundings: Surroundings) => Service)[] = [
  crow,
  powermanage,
  hub,
  functions,
  providers,
  backoffice,
  push,
  maps,
  nexa,
  cameras,
  automation,
];
