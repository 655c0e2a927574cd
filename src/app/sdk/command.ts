import { HttpFailure } from '#platform/network/http-request';
import { sendRequest, type Transport } from './request.ts';
import { REQUESTS, type RequestName } from './requests.ts';
import type { RequestParams } from './values.ts';

export interface CommandDescriptor {
  /** Of the vendor. */
  type: string;
  device: string;
  command: string;
  function: string;
  classType: string;
  param: RequestParams;
}

/** The part of a request's row that says which command it answers. */
interface Answering {
  vendor: keyof typeof TYPES;
  device?: string | readonly string[];
  classType?: 'statuses';
  command?: string;
  /** Missing: the request's own name. */
  function?: string;
}
const TYPES = { Crow: 'Crow', PowerManage: 'Tyco', Zware: 'Tyco', Ajax: 'Ajax', Nexa: undefined } as const;

/** Finds the request that answers a command of a vendor, and sends it. Names are compared letter by letter. */
export class Norvane2FunctionsApi {
  private readonly transport: Transport;

  constructor(transport: Transport) {
    this.transport = transport;
  }

  async command(descriptor: CommandDescriptor): Promise<unknown> {
    const found = (Object.entries(REQUESTS) as [RequestName, Answering][]).find(([name, row]) => answers(name, row, descriptor));
    if (!found) throw new HttpFailure('Not sent: there is no such command');
    return sendCall(found[0], descriptor.param, this.transport);
  }
}

function answers(name: RequestName, { vendor, device, classType, command, function: does = name }: Answering, wanted: CommandDescriptor): boolean {
  return (
    TYPES[vendor] === wanted.type &&
    [device].flat().includes(wanted.device) &&
    command === wanted.command &&
    does === wanted.function &&
    (classType === 'statuses') === (wanted.classType === 'statuses')
  );
}

/** The app counts the versions of PowerManage's servers as numbers: 9 is "9.0", and 4.5 stays. */
export async function sendCall(name: RequestName, { apiVersion, ...others }: RequestParams, transport: Transport): Promise<unknown> {
  const isWhole = Number.isInteger(apiVersion);
  const version = typeof apiVersion !== 'number' ? apiVersion : isWhole ? apiVersion.toFixed(1) : String(apiVersion);
  return sendRequest(name, { ...others, apiVersion: version }, transport);
}
