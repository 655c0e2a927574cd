import * as z from 'zod/mini';
import { anyText, text } from './list-of.ts';

/** What the record of a panel tells of how an account gives orders there: as which user, whose code Crow's cloud keeps. */
export const CrowBinding = z.object({ panel_user: anyText, remote_access_password: text });
