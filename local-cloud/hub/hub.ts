/*
 * Answers the HTTP calls to the alarm hubs' cloud. Paths under `/api` go to one merged table of
 * handlers, while the others are tried as pictures and end in a 404. The handlers share a single
 * `HubCloud` and with it the same `state`. An API call first gets its caller, then has its key
 * checked, is counted, and only then reaches its handler. A `Refusal` thrown on the way becomes
 * the reply, and `happenings.remember()` runs however the call ends.
 */
import { hubStateOfHome } from '../home/hub.ts';
import { SECRETS } from '../home/secrets.ts';
import { originOf, refuse, type Call, type Service, type Surroundings } from '../service.ts';
import { table } from '../table.ts';
import { accessCodes } from './access-codes.ts';
import { accounts } from './accounts.ts';
import { arming } from './arming.ts';
import { cards } from './cards.ts';
import { devices } from './devices.ts';
import { Happenings } from './happenings.ts';
import { HubCloud, Refusal } from './hub-cloud.ts';
import { hubs } from './hubs.ts';
import { members } from './members.ts';
import { pictureFile, reachable } from './pictures.ts';
import { places } from './places.ts';
import { productPicture } from './product-pictures.ts';
import { reading } from './reading.ts';

const MINUTE = 60_000;

/** The cloud of the alarm hubs. */
export function hub(surroundings: Surroundings): Service {
  const cloud = new HubCloud(surroundings, hubStateOfHome(surroundings.clock.now()));
  const { state } = cloud;
  const happenings = new Happenings(cloud);
  const parts = [accounts, hubs, reading, arming, devices, places, members, cards, accessCodes];
  const answer = table('Ajax', Object.assign({}, ...parts.map(part => part(cloud))));

  return {
    name: 'hub',
    hosts: ['hub.example.com', 'hub-products.example.com'],
    state,

    async handle(call) {
      if (!call.path.startsWith('/api')) return pictureFile(state, call) ?? productPicture(call) ?? refuse(404, { message: 'Not found' });
      call.caller = callerOf(call);
      try {
        // Checked before counting, so a call with a wrong key uses up none of the caller's quota.
        if (call.headers['x-api-key'] !== SECRETS.ajaxApiKey) throw new Refusal(403, 'Forbidden');
        count(call.caller ?? '');
        const reply = await answer(call);
        return { ...reply, body: reachable(reply.body, originOf(call)) };
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        return refuse(error.status, error.body);
      } finally {
        happenings.remember();
      }
    },

    changed() {
      // Removing the whole table ends all sessions.
      state.sessions ??= {};
      // `callerOf` indexes both tables unguarded and would throw if either were missing.
      state.refreshTokens ??= {};
      happenings.log();
    },
  };

  /** Whose token a request carries, be it valid or not. */
  function callerOf({ headers, body }: Call): string | undefined {
    const refreshToken = (body as { refreshToken?: string } | undefined)?.refreshToken ?? '';
    // The session token goes first. The refresh token in the body counts only if no session is
    // found.
    const { userId } = state.sessions[headers['x-session-token'] ?? ''] ?? state.refreshTokens[refreshToken] ?? {};
    return state.accounts[userId ?? '']?.login;
  }

  function count(caller: string): void {
    const minute = Math.floor(cloud.now() / MINUTE);
    if (state.requests.minute !== minute) state.requests = { minute, count: {} };
    const requests = (state.requests.count[caller] ?? 0) + 1;
    // Stored before the check, so refused calls count too. With a limit of 30, the 30th call of a
    // minute passes and the 31st gets 429.
    state.requests.count[caller] = requests;
    const limit = state.settings.requestsPerMinute;
    if (requests > limit) throw new Refusal(429, `Limit of ${limit} requests per minute is exceeded`);
  }
}
