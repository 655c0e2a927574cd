import { HttpFailure } from '#platform/network/http-request';
import { sendCall } from './command.ts';
import type { Params } from './params.ts';
import type { Transport } from './request.ts';
import { REQUESTS, type RequestName } from './requests.ts';
import type { RequestParams } from './values.ts';

type Rows = typeof REQUESTS;
type CallOf<Name extends RequestName> = Rows[Name] extends { call: infer Call extends string } ? Call : never;
type Methods = { [Name in RequestName as CallOf<Name>]: (params: Params<Name>) => Promise<unknown> };

interface OfHub {
  token: unknown;
  body: { userId: unknown };
}
type HubRequest = { [Name in RequestName]: Rows[Name] extends { vendor: 'Ajax'; call: string } ? Name : never }[RequestName];
/** The calls about a hub and its users, by their names, with what each takes beyond the token, the user and the hub. */
export type HubCalls = {
  [Name in HubRequest as Params<Name> extends OfHub ? CallOf<Name> : never]: Omit<(Params<Name> & OfHub)['body'], 'userId' | 'hubId'>;
};

class Caller {
  private readonly transport: Transport;

  constructor(transport: Transport) {
    this.transport = transport;
  }

  async call(name: RequestName | undefined, params: RequestParams): Promise<unknown> {
    if (!name) throw new HttpFailure('Not sent: there is no such command');
    const row: object = REQUESTS[name];
    return sendCall(name, 'whenEmpty' in row ? withDefaults(params, row.whenEmpty as object) : params, this.transport);
  }
}

function withDefaults(params: RequestParams, defaults: object): RequestParams {
  const body = params['body'] as RequestParams;
  return { ...params, body: { ...body, ...Object.fromEntries(Object.entries(defaults).filter(([name]) => !body[name])) } };
}

// One method for each request that the app has a name for.
for (const [name, row] of Object.entries(REQUESTS)) {
  if (!('call' in row)) continue;
  const value = function (this: Caller, params: RequestParams) {
    return this.call(name as RequestName, params);
  };
  Object.defineProperty(Caller.prototype, row.call, { value, writable: true, configurable: true });
}
const NamedCaller = Caller as unknown as new (transport: Transport) => Caller & Methods;

const NODE_INFO = { SWITCH_BINARY: 'getNodeInfoBinarySwitch', DOOR_LOCK: 'getNodeInfoDoorLock' } as const;
const NODE_CONTROL = { SWITCH_BINARY: 'controlNodeBinarySwitch', DOOR_LOCK: 'controlNodeDoorLock' } as const;
export type NodeKind = keyof typeof NODE_CONTROL;

/** Every call of the vendors' clouds by its name. What can't be sent, is refused or stays unanswered rejects. */
export class VendorFacade extends NamedCaller {
  /** Which state is wanted stands in the body. */
  stayTyco(params: Params<'setState'>): Promise<unknown> {
    return this.armTyco(params);
  }

  async outputOnOff(on: boolean, params: Params<'OnCrow'>): Promise<unknown> {
    return this.call(on === true ? 'OnCrow' : on === false ? 'OffCrow' : undefined, params);
  }

  async getNodeInfo(params: Params<'getNodeInfoBinarySwitch'>, kind: NodeKind): Promise<unknown> {
    return this.call(Object.hasOwn(NODE_INFO, kind) ? NODE_INFO[kind] : undefined, params);
  }

  async controlNode(params: Params<'controlNodeBinarySwitch'>, kind: NodeKind): Promise<unknown> {
    return this.call(Object.hasOwn(NODE_CONTROL, kind) ? NODE_CONTROL[kind] : undefined, params);
  }

  /** New tokens of the hub's cloud. */
  getRefreshToken(userId: string, refreshToken: string): Promise<unknown> {
    return this.refreshTokenAjax({ body: { userId, refreshToken } });
  }
}
