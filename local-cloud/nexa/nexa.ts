import { nexaHome } from '../home/nexa.ts';
import { drawRoom } from '../hub/room-drawings.ts';
import { refuse, type Call, type Reply, type Service, type Surroundings } from '../service.ts';
import { table, type Answers, type Request } from '../table.ts';
import { Runs } from './runs.ts';
import { Listeners } from './socket.ts';
import type { Bridge, NexaState, Node, Room, Value } from './state.ts';

const PICTURES = { 'Living room': 'living-room', Kitchen: 'kitchen', Bedroom: 'bedroom', Hall: 'hall', Bathroom: 'bathroom', Terrace: 'terrace' };
const WEB = 'https://nexa-web.example.com';

/** Smart-home bridges: people command their devices here, and every phone that listens is told what they did. */
export function nexa({ clock }: Surroundings): Service {
  const state: NexaState = nexaHome();
  const runs = new Runs(clock);
  const listeners = new Listeners(
    (user, password, bridges) => (state.accounts[user]?.password === password ? bridges.filter(id => state.accounts[user]!.bridges.includes(id)) : []),
    all => (state.listeners = all),
  );
  /** The readings that the phones know of. */
  let told = readingsOf(state);

  const tellOf = (id: string) => (event: object) => {
    if (state.bridges[id]?.info.cloudOK) listeners.send(id, event);
  };

  function tellChanges(): void {
    const now = readingsOf(state);
    for (const [key, { bridge, nodeId, capability, value }] of now) {
      if (told.has(key) && told.get(key)!.value === value) continue;
      state.bridges[bridge]!.nodes[nodeId]!.lastEvents[capability]!.time = clock.iso();
      tellOf(bridge)({ name: 'node', event: 'report', nodeId, capability, value });
    }
    told = now;
  }

  function report(node: Node, capability: string, value: Value): void {
    if (node.capabilities.includes(capability)) node.lastEvents[capability] = { value, time: clock.iso() };
  }

  /** What a device does when it is told to, and what it reports then. */
  function obey(node: Node, capability: string, value: Value): void {
    report(node, capability, value);
    if (capability === 'switchLevel') report(node, 'switchBinary', Number(value) > 0);
    if (capability === 'switchBinary') report(node, 'power', value ? 840 : 0);
    if (capability === 'doorLockMode') report(node, 'notificationContact', !value);
  }

  /** Answers for a bridge that the account has, while the bridge is there. */
  const of =
    (answer: (bridge: Bridge, request: Request) => unknown) =>
    (request: Request): Reply => {
      const { bridgeId = '' } = request.place;
      if (!state.accounts[request.caller!]!.bridges.includes(bridgeId)) return refuse(403, { error: 'NotYourBridge' });
      const bridge = state.bridges[bridgeId]!;
      if (!bridge.info.cloudOK) return { body: { cloudResult: 'NotConnected' } };
      const body = answer(bridge, request);
      if (body === undefined) return refuse(404, { error: 'NotFound' });
      if (request.method !== 'GET') tellChanges();
      return { body };
    };
  const DONE = { success: true };

  const answers: Answers = {
    getConnectedBridgesNexa: ({ caller }) => ({
      body: state.accounts[caller!]!.bridges.map(id => {
        const { name, version, internalIp, externalIp, info } = state.bridges[id]!;
        return { id, name, version, internalIp, externalIp, info };
      }),
    }),
    getDataFromBridgeNexa: of((bridge, { place: { what } }) => {
      if (what === 'rooms') return Object.entries(bridge.rooms).map(([id, room]) => ({ id, ...room }));
      if (what === 'nodes') return Object.entries(bridge.nodes).map(([id, node]) => ({ id, ...node, roomName: bridge.rooms[node.roomId]?.name ?? '' }));
      return what === 'addons' ? { success: true, data: [{ addons: [{ id: 'weather', name: 'Weather' }] }, { addons: [] }] } : undefined;
    }),
    getRoomsNexa: () => ({ body: Object.entries(PICTURES).map(([name, file]) => ({ name: `${name}.svg`, image: `${WEB}/pictures/${file}.svg` })) }),
    createRoomNexa: of(({ rooms }, { body }) => {
      const id = String(Math.max(0, ...Object.keys(rooms).map(Number)) + 1);
      rooms[id] = { name: '', backURL: '', favorite: false, ...(body as Partial<Room>) };
      return { id };
    }),
    updateRoomNexa: of(({ rooms }, { place: { roomId = '' }, body }) => rooms[roomId] && Object.assign(rooms[roomId], body) && DONE),
    deleteRoomNexa: of(({ rooms, nodes }, { place: { roomId = '' } }) => {
      if (!rooms[roomId]) return undefined;
      delete rooms[roomId];
      for (const node of Object.values(nodes)) if (node.roomId === roomId) node.roomId = '';
      return DONE;
    }),
    controlNodeNexa: of(({ nodes }, { place: { nodeId = '' }, body }) => {
      const { cap, value } = body as { cap: string; value: Value };
      if (!nodes[nodeId]?.capabilities.includes(cap)) return undefined;
      obey(nodes[nodeId], cap, value);
      return DONE;
    }),
    editNodeNexa: of(({ nodes }, { place: { nodeId = '' }, body }) => nodes[nodeId] && Object.assign(nodes[nodeId], body) && DONE),
    deleteNodeNexa: of(({ nodes }, { place: { nodeId = '' } }) => nodes[nodeId] && delete nodes[nodeId] && DONE),
    zwaveNexa: of((bridge, { place: { bridgeId = '', run }, query }) => {
      if (run !== 'include' && run !== 'exclude') return undefined;
      if (query.get('action') === 'start') runs.start(bridge, run, tellOf(bridgeId));
      else runs.stop(bridge);
      return DONE;
    }),
  };
  const answer = table('Nexa', answers);

  function handle(call: Call): Reply | Promise<Reply> {
    if (call.path.startsWith('/pictures/')) return { type: 'image/svg+xml', body: Buffer.from(drawRoom(call.path.slice(10, -4))) };
    if (call.path === '/account/login') {
      const { email, password } = call.body as { email: string; password: string };
      return { body: state.accounts[email]?.password === password ? { success: true } : { error: 'InvalidUsernameOrPassword' } };
    }
    const [email = '', password] = credentialsOf(call.headers['authorization']);
    if (!password || state.accounts[email]?.password !== password) return refuse(401, { error: 'Unauthorized' });
    call.caller = email;
    return answer(call);
  }

  return {
    name: 'nexa',
    hosts: ['nexa.example.com', 'nexa-web.example.com'],
    state,
    handle,
    connect: (request, socket, head) => listeners.connect(request, socket, head),
    end: () => listeners.end(),
    /** Somebody pressed a switch, opened a door, or brings a new device. */
    changed: () => {
      tellChanges();
      for (const [id, bridge] of Object.entries(state.bridges)) runs.pressed(bridge, tellOf(id));
    },
  };
}

function credentialsOf(header = ''): string[] {
  const [, token = ''] = /^(?:Basic|Bearer) (.+)$/.exec(header) ?? [];
  const [, ...credentials] = /^([^:]*):(.*)$/s.exec(Buffer.from(token, 'base64').toString('latin1')) ?? [];
  return credentials;
}

function readingsOf({ bridges }: NexaState) {
  const all = Object.entries(bridges).flatMap(([bridge, { nodes }]) =>
    Object.entries(nodes).flatMap(([nodeId, { lastEvents }]) =>
      Object.entries(lastEvents).map(([capability, { value }]) => [`${bridge} ${nodeId} ${capability}`, { bridge, nodeId, capability, value }] as const),
    ),
  );
  return new Map(all);
}
