import { HttpFailure } from '#platform/http-request';
import { COMMANDS } from './commands.ts';
import { sendRequest, type Transport } from './request.ts';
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

/** Finds the request that answers a command of a vendor, and sends it. Names are compared letter by letter. */
export class Norvane2FunctionsApi {
  private readonly transport: Transport;

  constructor(transport: Transport) {
    this.transport = transport;
  }

  async command(descriptor: CommandDescriptor): Promise<unknown> {
    const classType = descriptor.classType === 'statuses' ? 'statuses' : 'traits';
    const row = COMMANDS.find(
      ({ vendor, device, command, function: name, classType: map }) =>
        vendor === descriptor.type && device === descriptor.device && command === descriptor.command && name === descriptor.function && map === classType,
    );
    if (!row) throw new HttpFailure('Not sent: there is no such command');
    const { apiVersion, ...others } = descriptor.param;
    return sendRequest(row.request, { ...others, apiVersion: typeof apiVersion === 'number' ? versionText(apiVersion) : apiVersion }, this.transport);
  }
}

/** 9 is "9.0", and 4.5 stays. */
const versionText = (version: number) => (Number.isInteger(version) ? version.toFixed(1) : String(version));
