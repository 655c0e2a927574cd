import { SECRETS } from '../home/secrets.ts';
import { refuse, type Call, type Reply, type Service } from '../service.ts';
import { PLACES } from './places.ts';
import { LIGHT, drawPicture, drawTile, type Colors } from './tiles.ts';

const DAY = 86_400_000;

interface Style {
  featureType?: string;
  elementType?: string;
  stylers: { color?: string }[];
}

/** Maps drawn from their coordinates, and a few places to find. A session holds its colours. */
export function maps(): Service {
  const answer = (call: Call): Reply => {
    const { path, query, body, headers } = call;
    if ((query.get('key') ?? headers['x-goog-api-key']) !== SECRETS.browserKey) return refuse(403, { error: { message: 'The key is not valid.' } });
    if (path === '/v1/createSession') {
      const { styles = [] } = body as { styles?: Style[] };
      const session = Buffer.from(JSON.stringify(colorsOf(styles))).toString('base64url');
      return { body: { session, expiry: String(Math.floor((Date.now() + DAY) / 1000)), tileWidth: 256, tileHeight: 256, imageFormat: 'svg' } };
    }
    const [, zoom, x, y] = /^\/v1\/2dtiles\/(\d+)\/(\d+)\/(\d+)$/.exec(path) ?? [];
    if (zoom) {
      const colors = JSON.parse(Buffer.from(query.get('session') ?? '', 'base64url').toString()) as Colors;
      return { type: 'image/svg+xml', body: Buffer.from(drawTile(Number(zoom), Number(x), Number(y), colors)) };
    }
    if (path === '/maps/api/staticmap') {
      const [latitude, longitude] = (query.get('center') ?? '').split(',').map(Number);
      const side = Number(query.get('size')?.split('x')[0]) * Number(query.get('scale') ?? 1);
      return { type: 'image/svg+xml', body: Buffer.from(drawPicture(Number(query.get('zoom')), latitude!, longitude!, side)) };
    }
    if (path === '/tile/v1/viewport') return { body: { copyright: `Map data ©${new Date().getFullYear()}` } };
    if (path === '/v1/places:autocomplete') return { body: find((body as { input?: string }).input ?? '') };
    const place = PLACES.find(({ name }) => `/v1/places/${idOf(name)}` === path);
    return place ? { body: { location: { latitude: place.latitude, longitude: place.longitude } } } : refuse(404, { error: { message: 'Not found.' } });
  };
  return { name: 'maps', hosts: ['map-tiles.example.com', 'places.example.com', 'maps.example.com'], state: {}, handle: answer };
}

const idOf = (name: string) => Buffer.from(name).toString('base64url');

/** Nothing found: the reply is empty, as the provider's. */
function find(input: string): object {
  const found = PLACES.filter(({ name }) => input && name.toLowerCase().includes(input.toLowerCase())).slice(0, 5);
  const suggestions = found.map(({ name, town }) => ({
    placePrediction: { placeId: idOf(name), structuredFormat: { mainText: { text: name }, secondaryText: { text: town } } },
  }));
  return found.length ? { suggestions } : {};
}

function colorsOf(styles: readonly Style[]): Colors {
  const of = (feature: string | undefined) =>
    styles.find(({ featureType, elementType }) => featureType === feature && elementType === 'geometry')?.stylers.find(({ color }) => color)?.color;
  return { ground: of(undefined) ?? LIGHT.ground, road: of('road') ?? LIGHT.road, water: of('water') ?? LIGHT.water, park: of('poi.park') ?? LIGHT.park };
}
