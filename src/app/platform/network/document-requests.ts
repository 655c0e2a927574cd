// The document store's SDK writes one after the other, each by a request. It waits for ever for one that isn't answered, and for
// one that somebody on the way has answered with a page of their own: then everything behind it waits, too, until the app is
// started anew. So its requests end in time, and such an answer counts as no connection.
//
// What sends them isn't named in package.json: so the SDK's own copy is found here, never a second one.
import { ErrorCode, EventType, XhrIo } from '@firebase/webchannel-wrapper/webchannel-blob';

/** Milliseconds. The SDK asks for as many, but what sends its requests has no such limit. */
const PATIENCE = 15_000;

const { send, getLastErrorCode, getStatus } = XhrIo.prototype;

/** As a server in trouble, a proxy or a hotspot's login page answers. */
function isForeign(request: XhrIo): boolean {
  try {
    JSON.parse(request.getResponseText());
    return false;
  } catch {
    return true;
  }
}

export function endRequestsInTime(): void {
  XhrIo.prototype.send = function (...request) {
    const timer = setTimeout(() => (this as XhrIo & { abort(code: number): void }).abort(ErrorCode.TIMEOUT), PATIENCE);
    this.listenOnce(EventType.COMPLETE, () => clearTimeout(timer));
    send.apply(this, request);
  };
  XhrIo.prototype.getLastErrorCode = function () {
    const code = getLastErrorCode.call(this);
    return code === ErrorCode.NO_ERROR && isForeign(this) ? ErrorCode.HTTP_ERROR : code;
  };
  // Without a status the SDK takes it for a lost connection.
  XhrIo.prototype.getStatus = function () {
    return isForeign(this) ? 0 : getStatus.call(this);
  };
}
