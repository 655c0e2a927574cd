import { HttpFailure } from '#platform/http-request';
import { Norvane2FunctionsApi } from './command.ts';
import { COMMANDS } from './commands.ts';
import type { Params } from './params.ts';
import type { Transport } from './request.ts';
import type { RequestParams } from './values.ts';

export type Command = (typeof COMMANDS)[number];
type Methods = { [Row in Extract<Command, { facade: string }> as Row['facade']]: (params: Params<Row['request']>) => Promise<unknown> };

interface OfHub {
  token: unknown;
  body: { userId: unknown };
}
type HubRow = Extract<Command, { vendor: 'Ajax'; facade: string }>;
/** The calls about a hub and its users, by their names, with what each takes beyond the token, the user and the hub. */
export type HubCalls = {
  [Row in HubRow as Params<Row['request']> extends OfHub ? Row['facade'] : never]: Omit<(Params<Row['request']> & OfHub)['body'], 'userId' | 'hubId'>;
};

class Caller {
  private readonly functions: Norvane2FunctionsApi;

  constructor(transport: Transport) {
    this.functions = new Norvane2FunctionsApi(transport);
  }

  async call(row: Command, params: RequestParams): Promise<unknown> {
    const { vendor, device, classType, command } = row;
    const param = 'whenEmpty' in row ? withDefaults(params, row.whenEmpty) : params;
    return this.functions.command({ type: vendor, device, command, function: row.function, classType, param });
  }
}

function withDefaults(params: RequestParams, defaults: object): RequestParams {
  const body = params['body'] as RequestParams;
  return { ...params, body: { ...body, ...Object.fromEntries(Object.entries(defaults).filter(([name]) => !body[name])) } };
}

// One method for each row that has a name in the facade.
for (const row of COMMANDS) {
  if (!row.facade) continue;
  const value = function (this: Caller, params: RequestParams) {
    return this.call(row, params);
  };
  Object.defineProperty(Caller.prototype, row.facade, { value, writable: true, configurable: true });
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
    return this.call(commandOf(on === true ? 'OnCrow' : on === false ? 'OffCrow' : undefined), params);
  }

  async getNodeInfo(params: Params<'getNodeInfoBinarySwitch'>, kind: NodeKind): Promise<unknown> {
    return this.call(commandOf(NODE_INFO[kind]), params);
  }

  async controlNode(params: Params<'controlNodeBinarySwitch'>, kind: NodeKind): Promise<unknown> {
    return this.call(commandOf(NODE_CONTROL[kind]), params);
  }

  /** New tokens of the hub's cloud. */
  getRefreshToken(userId: string, refreshToken: string): Promise<unknown> {
    return this.refreshTokenAjax({ body: { userId, refreshToken } });
  }
}

function commandOf(request: Command['request'] | undefined): Command {
  const row = COMMANDS.find(command => command.request === request);
  if (!row) throw new HttpFailure('Not sent: there is no such command');
  return row;
}
