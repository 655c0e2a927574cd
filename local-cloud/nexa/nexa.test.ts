import assert from 'node:assert/strict';
import { after, before, beforeEach, test } from 'node:test';
import { io, type Socket } from 'socket.io-client';
import type { RequestName } from '#sdk/requests';
import { sendRequest } from '#sdk/request';
import { serverTransport } from '#sdk/server-transport';
import { Cloud, portsFrom } from '../cloud.ts';
import { PASSWORD } from '../home/home.ts';
import { NEXA_ACCOUNT, NEXA_ACCOUNT_OF_FLAT } from '../home/nexa.ts';

const cloud = new Cloud(portsFrom(8491, 8500));
const transport = serverTransport(address => address.replace('https:/', `http://localhost:${cloud.ports.clouds}`));
const place = { bridgeId: 'NX-20417', scheme: 'Basic', token: btoa(`${NEXA_ACCOUNT}:${PASSWORD}`) };
// eslint-disable-next-line @typescript-eslint/no-explicit-any
const ask = (name: RequestName, params = {}): Promise<any> => sendRequest(name, { ...place, ...params }, transport);
const phones: Socket[] = [];

before(() => cloud.start());
beforeEach(() => cloud.reset());
after(async () => {
  phones.forEach(phone => phone.close());
  await cloud.stop();
});

/** The names of the events that a phone gets. */
async function listen(user = NEXA_ACCOUNT, password = PASSWORD): Promise<{ phone: Socket; events: string[] }> {
  const phone = io(`http://localhost:${cloud.ports.clouds}`, { path: '/nexa.example.com:10443/socket.io', transports: ['websocket'], forceNew: true });
  phones.push(phone);
  const events: string[] = [];
  phone.on('event', (text: string) => events.push(text));
  await new Promise<void>(resolve => phone.once('connect', resolve));
  phone.emit('login', { user, password, bridges: [place.bridgeId] });
  await pause();
  return { phone, events };
}
const pause = () => new Promise(resolve => setTimeout(resolve, 100));

test('every phone of the account hears what a device does, and nobody else', async () => {
  const [one, other, ...strangers] = await Promise.all([listen(), listen(), listen(NEXA_ACCOUNT, 'wrong'), listen(NEXA_ACCOUNT_OF_FLAT)]);
  await ask('controlNodeNexa', { nodeId: '2', body: { cap: 'switchLevel', value: 0.37 } });
  await pause();
  assert.deepEqual(JSON.parse(one.events[0]!), { name: 'node', event: 'report', nodeId: '2', capability: 'switchLevel', value: 0.37 });
  assert.deepEqual(one.events, other.events);
  assert.deepEqual(
    strangers.flatMap(({ events }) => events),
    [],
  );
  await assert.rejects(ask('getDataFromBridgeNexa', { bridgeId: 'NX-50112', what: 'nodes' }), { status: 403 });

  const fault = { service: 'nexa', match: 'socket.io', drop: true };
  const isCut = new Promise(resolve => one.phone.once('disconnect', resolve));
  cloud.traffic.begin(fault);
  await isCut;
  assert.equal((await ask('getDataFromBridgeNexa', { what: 'rooms' })).length, 3);
});

test('a device joins step by step; a bridge that was stopped lets none in', async () => {
  const { events } = await listen();
  const devices = async () => ((await ask('getDataFromBridgeNexa', { what: 'nodes' })) as { id: string }[]).map(({ id }) => id);
  await ask('zwaveNexa', { run: 'include', step: 'start' });
  cloud.clock.forward(4000);
  await ask('zwaveNexa', { run: 'include', step: 'stop' });
  cloud.clock.forward(10_000);
  assert.ok(!(await devices()).includes('12'));
  await ask('zwaveNexa', { run: 'include', step: 'start' });
  cloud.clock.forward(10_000);
  assert.ok((await devices()).includes('12'));
  await pause();
  const marks = [
    'addNodeStarted',
    'addNodeFoundNew',
    'addNodeStarted',
    'addNodeFoundNew',
    '"interviewStage","stage":2',
    '"name":"nodeManager","event":"added"',
  ];
  assert.deepEqual(
    events.map((text, index) => text.includes(marks[index]!)),
    marks.map(() => true),
  );
});
