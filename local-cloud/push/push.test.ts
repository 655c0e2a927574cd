/*
 * Checks who gets a push message, by calling the service directly in a cloud that opens no port.
 * Phones get their tokens through `ask`, records go straight into the backend's documents, and
 * `send` then tells how many phones it reached for whom. The cloud is reset before each test, and
 * `push()` fetches the service anew at each use.
 */
import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { Cloud, portsFrom } from '../cloud.ts';
import type { Call } from '../service.ts';
import type { PushCloud } from './push.ts';

const HOME = '001D94061A01';
const cloud = new Cloud(portsFrom(0, 0)); // never listens
beforeEach(() => cloud.reset());

const push = () => cloud.service<PushCloud>('push');
const ask = async (path: string, body: object = {}) => {
  const call: Call = { method: 'POST', host: 'push.example.com', path, query: new URLSearchParams(), headers: {}, body };
  return (await push().handle(call)).body as { fcmToken: string; known: number; messages: object[] };
};
const record = (email: string, tokens: string[], groups: string[], panels = [HOME]) => ({
  email,
  tokens,
  panels,
  notifications: [{ mac: HOME, groups }],
  dahuaNotifications: [{ mac: HOME, deviceId: 'door', groups: ['doorbell_call'] }],
});

test('a message arrives once on each living phone of those who have the panel and want this very group', async () => {
  const [{ fcmToken: phone }, { fcmToken: tablet }, { fcmToken: sold }] = await Promise.all([ask('/tokens'), ask('/tokens'), ask('/tokens')]);
  await ask('/forget', { fcmToken: sold });
  // The three records overlap on purpose: `sold` is forgotten, `phone` stands in two records, and
  // the third record has no panel. That leaves two phones, both counted for the first address.
  cloud.backend.documents.set('FCM_tokens/1', record('anna@example.com', [phone, tablet, sold], ['alarm']));
  cloud.backend.documents.set('FCM_tokens/2', record('anna@example.com', [phone], ['alarm']));
  cloud.backend.documents.set('FCM_tokens/3', record('kari@example.com', [tablet], ['alarm'], []));

  // Not awaited yet: with nothing sent, the question has to be waiting when `send` wakes it.
  const next = ask('/messages', { fcmToken: phone, known: 0 });
  assert.deepEqual(push().send({ panel: HOME, group: 'alarm', info: 'Burglary' }), { 'anna@example.com': 2 });
  assert.deepEqual(await next, { known: 1, messages: [{ panel: HOME, mac: HOME, group: 'alarm', info: 'Burglary', wasTapped: false }] });
  assert.deepEqual(push().send({ panel: HOME, group: 'arm', info: 'Armed' }), {});
  assert.deepEqual(push().send({ panel: HOME, group: 'doorbell_call', deviceId: 'door', info: 'Ring', tapped: true }), { 'anna@example.com': 2 });
  assert.deepEqual(push().send({ panel: HOME, group: 'doorbell_call', deviceId: 'yard', info: 'Ring' }), {});
});
