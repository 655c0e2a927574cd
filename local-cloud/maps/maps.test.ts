import assert from 'node:assert/strict';
import { test } from 'node:test';
import { SECRETS } from '../home/secrets.ts';
import type { Call } from '../service.ts';
import { maps } from './maps.ts';

const ask = async (path: string, body?: object, query = {}) =>
  maps().handle({
    method: 'GET',
    host: '',
    path,
    query: new URLSearchParams({ key: SECRETS.browserKey, ...query }),
    headers: {},
    body,
  } satisfies Call);

test('tiles have the colours of their session, and a place that was found has a position', async () => {
  const styles = [{ featureType: 'water', elementType: 'geometry', stylers: [{ color: '#17263c' }] }];
  const { session } = (await ask('/v1/createSession', { styles })).body as { session: string };
  const tile = await ask('/v1/2dtiles/16/34724/19064', undefined, { session });
  assert.match(String(tile.body), /#17263c/);
  assert.doesNotMatch(String(tile.body), /NaN/);

  const { suggestions } = (await ask('/v1/places:autocomplete', { input: 'stortor' })).body as { suggestions: { placePrediction: { placeId: string } }[] };
  assert.deepEqual((await ask(`/v1/places/${suggestions[0]!.placePrediction.placeId}`)).body, { location: { latitude: 59.9127, longitude: 10.7461 } });
  assert.equal((await ask('/v1/createSession', {}, { key: 'wrong' })).status, 403);

  const picture = await ask('/maps/api/staticmap', undefined, { center: '59.9127,10.7461', zoom: '18', size: '600x600', scale: '2' });
  assert.match(String(picture.body), /width="1200"/);
  assert.doesNotMatch(String(picture.body), /NaN/);
});
