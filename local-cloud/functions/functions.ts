// The product's own cloud functions, each under its name: https://<host>/<name>
import { deleteUser, getLoginData, passwordReminder, webAuthClaim } from './accounts.ts';
import { iotRequests } from './iot.ts';
import { tycoRequests } from './tyco.ts';
import { refuse, type Call, type Reply, type Service, type Surroundings } from '../service.ts';

export type CloudFunction = (call: Call, surroundings: Surroundings) => Reply | Promise<Reply>;

const FUNCTIONS: Record<string, CloudFunction> = { getLoginData, passwordReminder, webAuthClaim, deleteUser, tycoRequests, iotRequests };

export function functions(surroundings: Surroundings): Service {
  return {
    name: 'functions',
    hosts: ['europe-west1-demo-home.functions.example.com'],
    state: {},
    handle(call) {
      // Cutting off the leading slash turns `/getLoginData` into the key `getLoginData`; a longer
      // path such as `/a/b` matches no key and ends in the 404.
      const answer = FUNCTIONS[call.path.slice(1)];
      // Set before the function runs, and for unknown names too. Nobody is turned away here for
      // lack of a token; that is left to each function.
      call.caller = surroundings.backend.userOf(call.headers['authorization'])?.email;
      return answer ? answer(call, surroundings) : refuse(404, { error: 'Unknown function' });
    },
  };
}
