import { HttpFailure, TIME_LIMIT, fetchOptions, valueOfReply, type HttpRequest } from '#platform/network/http-request';
import type { Transport } from './request.ts';
import { adaptTo, type ProfiledServers } from './server-profiles.ts';

/** For programs that run in Node and aren't part of the app. `reach` tells where an address is really reached. */
export const serverTransport = (reach = (address: string) => address, servers?: ProfiledServers): Transport => ({
  isPhone: false,
  adapt: adaptTo(servers),
  async send(request, plain) {
    const { status, text, cookie } = await exchange(request, reach(request.address)).catch(() => {
      throw new HttpFailure('No connection', 0);
    });
    const isRefused = status < 200 || status > 299;
    if (!plain || isRefused || (plain.whenEmpty && text.trim())) return valueOfReply(status, text);
    if (plain.is === 'text') return text;
    if (!cookie) throw new HttpFailure('The sign-in brought no cookie', status, text);
    return cookie;
  },
});

async function exchange(request: HttpRequest, address: string): Promise<{ status: number; text: string; cookie?: string }> {
  const reply = await fetch(address, { ...fetchOptions(request), signal: AbortSignal.timeout(request.timeout ?? TIME_LIMIT) });
  return { status: reply.status, text: await reply.text(), cookie: reply.headers.getSetCookie()[0]?.split(';')[0] };
}
