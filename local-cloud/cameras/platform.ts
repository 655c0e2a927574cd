// The platform's own manner: each method is a signed POST, and each refusal a code.
import { createHash } from 'node:crypto';
import * as z from 'zod/mini';
import { SECRETS } from '../home/secrets.ts';
import type { Call, Reply } from '../service.ts';
import type { Camera, CamerasState, Channel } from './state.ts';

/**
 * A failure that belongs to the protocol. Throwing it at any depth of an answer ends the request:
 * answerPlatform puts the code into its result, and answerPhone sends it with status 403. Other
 * errors pass through both.
 */
export class Refusal extends Error {
  readonly code: string;

  constructor(code: string, message: string) {
    super(message);
    this.code = code;
  }
}

interface Question {
  params: Record<string, unknown>;
  /** Of the panel's account whose token it carried; undefined: the app's own. */
  panel: string | undefined;
  /** Where this cloud was called. */
  origin: string;
}
/** The `data` of the reply. */
export type Answer = (question: Question) => unknown;
/**
 * Keyed by method name, as it stands in the path after /openapi/.
 */
export type Answers = Record<string, Answer>;

const Envelope = z.object({
  system: z.object({ ver: z.literal('1.0'), sign: z.string(), appId: z.string(), time: z.string().check(z.regex(/^\d{10}$/)), nonce: z.string() }),
  params: z.record(z.string(), z.unknown()),
  id: z.string(),
});

/**
 * Checks form, then application, then signature, and the first failure decides the code. It hands
 * on only the params, so the answers never see the envelope. The digest is compared as lower-case
 * hex.
 */
function checkSignature(body: unknown): Record<string, unknown> {
  const { success, data } = Envelope.safeParse(body);
  if (!success) throw new Refusal('SN1000', 'Request format error');
  const { sign, appId, time, nonce } = data.system;
  if (appId !== SECRETS.cameraAppId) throw new Refusal('SN1003', 'The application does not exist');
  const own = createHash('md5').update(`time:${time},nonce:${nonce},appSecret:${SECRETS.cameraAppSecret}`).digest('hex');
  if (sign !== own) throw new Refusal('SN1001', 'Signature verification failed');
  return data.params;
}

/** Whose token it is: a panel's, or undefined for the app's own. */
export function holderOf(state: CamerasState, token: unknown): string | undefined {
  const held = state.tokens[String(token)];
  if (!held) throw new Refusal('TK1002', 'The token has expired or does not exist');
  if (held.openid === null) return undefined;
  // The token leads to an openid, and the openid to a name. After an account is deleted its tokens
  // can still be on record, and this search then refuses them.
  const panel = Object.keys(state.accounts).find(name => state.accounts[name] === held.openid);
  if (!panel) throw new Refusal('SUB1008', 'The sub-account does not exist');
  return panel;
}

/** Only with the app's own token. */
export const ofApp =
  (answer: Answer): Answer =>
  question => {
    // The app's own token is the one without a panel.
    if (question.panel) throw new Refusal('OP1009', 'No permission');
    return answer(question);
  };

export interface About extends Question {
  deviceId: string;
  camera: Camera;
  /** The one asked for, else the first. */
  channel: Channel;
}

/** About a camera that the token gives a right to. */
export const ofCamera =
  (state: CamerasState, answer: (about: About) => unknown): Answer =>
  question => {
    // Some methods name the camera in deviceIds; the text there is taken as a single id. With
    // neither given, no camera matches and cameraFor refuses.
    const deviceId = String(question.params['deviceId'] ?? question.params['deviceIds']);
    return answer({ ...question, deviceId, ...cameraFor(state, question.panel, deviceId, question.params['channelId']) });
  };

/** As above, and it must be reachable. */
export const ofReachable = (state: CamerasState, answer: (about: About) => unknown): Answer =>
  ofCamera(state, about => {
    // Two codes, since the cases differ for the caller: a sleeping camera can be woken with
    // wakeUpDevice, an offline one cannot.
    if (about.camera.status === 'offline') throw new Refusal('DV1007', 'The device is offline');
    if (about.camera.status === 'sleep') throw new Refusal('DV1030', 'The device is sleeping');
    return answer(about);
  });

export function cameraFor(state: CamerasState, panel: string | undefined, deviceId: string, channelId?: unknown): Pick<About, 'camera' | 'channel'> {
  const camera = state.devices[deviceId];
  // An unknown id ends here as well, with the same code as a camera that is not bound.
  if (camera?.boundBy !== 'app') throw new Refusal('DV1002', 'The device is not bound to this account');
  // Without a panel, which means the app's own token, each bound camera is open.
  if (panel && !camera.accounts.includes(panel)) throw new Refusal('OP1009', 'No permission');
  // Null counts as not given and leads to the first channel. A number works as well as text: 0
  // finds the channel '0'.
  const channel = channelId === undefined || channelId === null ? camera.channels[0] : camera.channels.find(one => one.channelId === String(channelId));
  if (!channel) throw new Refusal('DV1005', 'The channel does not exist');
  return { camera, channel };
}

export function answerPlatform(answers: Answers, state: CamerasState, call: Call, origin: string): Reply {
  const method = call.path.replace(/^\/openapi\//, '');
  try {
    const params = checkSignature(call.body);
    // Object.hasOwn keeps inherited names such as 'toString' from being taken for methods.
    if (!Object.hasOwn(answers, method)) throw new Refusal('SN1006', `There is no method ${method}`);
    // accessToken is the one method called without a token, as it hands out the first one.
    const panel = method === 'accessToken' ? undefined : holderOf(state, params['token']);
    call.caller = panel ?? 'app';
    const data = answers[method]!({ params, panel, origin });
    // A method that returns undefined gets a result without data; null would be sent as data.
    return { body: { result: { code: '0', msg: 'Operation is successful.', ...(data !== undefined && { data }) } } };
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { body: { result: { code: error.code, msg: error.message } } };
  }
}
