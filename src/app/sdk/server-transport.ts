import { HttpFailure, TIME_LIMIT, fetchOptions, valueOfReply, type HttpRequest } from '#platform/http-request';
import type { Transport } from './request.ts';

/** For programs that run in Node and aren't part of the app. `reach` tells where an address is really reached. */
export const serverTransport = (reach = (address: string) => address): Transport => ({
  isPhone: false,
  async send(request) {
    const { status, text } = await exchange(request, reach(request.address)).catch(() => {
      throw new HttpFailure('No connection', 0);
    });
    return valueOfReply(status, text);
  },
});

async function exchange(request: HttpRequest, address: string): Promise<{ status: number; text: string }> {
  const reply = await fetch(address, { ...fetchOptions(request), signal: AbortSignal.timeout(request.timeout ?? TIME_LIMIT) });
  return { status: reply.status, text: await reply.text() };
}
