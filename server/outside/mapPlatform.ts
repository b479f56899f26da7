import { companies } from '../shared/companies';
import { distanceKm, type Point } from '../shared/geo';
import { locate, nearestPlace, type Place, places } from '../shared/places';
import { type SeenRequest, type Watcher } from '../shared/wire';
import { type OutsideAnswer, type OutsideService } from './index';

/** Key for map pages. The web service rejects it with a specific error code. */
export const PAGE_KEY = 'b'.repeat(32);
/** Settings for the company's backend, which hands them to the app. */
export const PAGE_SETTINGS = { AMAP_WEB_KEY: PAGE_KEY, AMAP_SECURITY_CODE: 'c'.repeat(32) };

/** Street names, which repeat from west to east. */
export const STREETS = ['人民路', '解放路', '团结路', '友谊路', '文化路'];
/** The townships south and north of a county's centre. */
const TOWNSHIPS = ['城南街道', '城北街道'];

const DEFAULT_RADIUS = 1000;
const MAX_POIS = 20;

/** Landmarks of every county, with their offset from its centre in degrees (east, north). */
const LANDMARKS: [name: string, type: string, lng: number, lat: number][] = [
  ['人民政府', '政府机构及社会团体', 0, 0],
  ['人民医院', '医疗保健服务', 0.004, 0.003],
  ['农贸市场', '购物服务', -0.003, 0.002],
  ['客运站', '交通设施服务', 0.006, -0.005],
  ['第一中学', '科教文化服务', -0.006, -0.003],
];

const positionText = ({ lng, lat }: Point) => `${lng.toFixed(6)},${lat.toFixed(6)}`;
/** Returns an empty list where a text is missing, as the platform does. */
const orNone = (text: string) => text || [];

const refusal = (info: string, infocode: string) => ({ status: '0', info, infocode });
const success = (more: object) => ({ status: '1', info: 'OK', infocode: '10000', ...more });

const areaOf = ({ province, prefecture, name, adcode }: Place) => ({
  country: '中国',
  province,
  city: orNone(prefecture),
  district: name,
  adcode,
  township: [],
});

export function geocode({ query }: SeenRequest) {
  const address = query.address;
  if (!address) return refusal('MISSING_REQUIRED_PARAMS', '20000');
  const found = locate(address) ?? (query.city ? locate(query.city + address) : null);
  if (!found) return refusal('ENGINE_RESPONSE_DATA_ERROR', '30001');
  const { place } = found;
  return success({
    count: '1',
    geocodes: [
      {
        formatted_address: address.includes(place.name)
          ? address
          : `${place.prefecture}${place.name}${address}`,
        ...areaOf(place),
        street: [],
        number: [],
        location: positionText(found),
        level: '门牌号',
      },
    ],
  });
}

const landmarksOf = (place: Place) =>
  LANDMARKS.map(([name, type, lng, lat]) => ({
    name: place.name + name,
    type,
    address: `${place.name}中心`,
    lng: place.lng + lng,
    lat: place.lat + lat,
  }));

const registered = companies.map(({ name, registeredAddress, lng, lat }) => ({
  name,
  type: '公司企业',
  address: registeredAddress,
  lng,
  lat,
}));

/** Every named place that the platform knows. */
export const pois = [...places.flatMap(landmarksOf), ...registered];

/** Returns the named places around a position, the nearest first. */
function poisAround(point: Point, place: Place, radius: number) {
  return [...landmarksOf(place), ...registered]
    .map((poi) => ({ ...poi, metres: distanceKm(poi, point) * 1000 }))
    .filter(({ metres }) => metres <= radius)
    .sort((a, b) => a.metres - b.metres)
    .slice(0, MAX_POIS)
    .map(({ name, type, address, metres, ...position }, i) => ({
      id: `B0${place.adcode}${i}`,
      name,
      type,
      address,
      location: positionText(position),
      distance: metres.toFixed(3),
    }));
}

export function reverseGeocode({ query }: SeenRequest) {
  const [lng, lat] = (query.location ?? '').split(',').map(Number);
  if (!Number.isFinite(lng) || !Number.isFinite(lat)) return refusal('INVALID_PARAMS', '20000');
  const point = { lng: lng!, lat: lat! };
  const place = nearestPlace(point);
  // One street per hundredth of a degree, one house per ten-thousandth: near positions have near addresses.
  const street = STREETS[Math.abs(Math.floor(point.lng * 100)) % STREETS.length];
  const number = (Math.abs(Math.floor(point.lat * 10_000)) % 200) + 1;
  const township = TOWNSHIPS[point.lat < place.lat ? 0 : 1]!;
  const around = poisAround(point, place, Number(query.radius) || DEFAULT_RADIUS);
  return success({
    regeocode: {
      formatted_address: `${place.province}${place.prefecture}${place.name}${township}${street}${number}号`,
      addressComponent: {
        ...areaOf(place),
        township,
        streetNumber: { street, number: `${number}号`, location: positionText(point) },
      },
      ...(query.extensions === 'all' ? { pois: around } : {}),
    },
  });
}

/** Searches places by name or address. If there is none, the keywords are treated as an address. */
export function searchPlaces({ query: { keywords = '', offset } }: SeenRequest) {
  const named = pois.filter(({ name, address }) => name.includes(keywords) || address.includes(keywords));
  const located = named.length === 0 && locate(keywords);
  const found = located ? [{ ...located, name: keywords, address: keywords }] : named;
  return success({
    pois: found
      .slice(0, Number(offset) || MAX_POIS)
      .map((poi) => ({ name: poi.name, address: poi.address, location: positionText(poi) })),
  });
}

function district({ query }: SeenRequest) {
  const named = (text: string) =>
    places.filter(({ name, prefecture }) => name.includes(text) || prefecture === text);
  const districts = (query.keywords ? named(query.keywords) : []).map((place) => ({
    name: place.name,
    adcode: place.adcode,
    center: positionText(place),
    level: 'district',
    districts: [],
  }));
  return success({ count: String(districts.length), districts });
}

const endpoints: Record<string, (request: SeenRequest) => unknown> = {
  '/v3/geocode/geo': geocode,
  '/v3/geocode/regeo': reverseGeocode,
  '/v3/config/district': district,
};

/** Rejects a key's requests after the third one within a second. */
export function limitRequestRate(): Watcher {
  let latest: { key?: string; second: number }[] = [];
  return async ({ path, query: { key } }) => {
    if (!endpoints[path]) return undefined;
    const second = Math.floor(Date.now() / 1000);
    latest = [...latest.filter((one) => one.second === second), { key, second }];
    const isTooMuch = latest.filter((one) => one.key === key).length > 3;
    return isTooMuch ? { status: 200, body: refusal('CUQPS_HAS_EXCEEDED_THE_LIMIT', '10021') } : undefined;
  };
}

/** Simulates the map platform's web service, which converts addresses to positions and vice versa. */
export const mapPlatform: OutsideService = (request): OutsideAnswer | undefined => {
  const endpoint = endpoints[request.path];
  if (!endpoint) return undefined;
  const key = request.query.key ?? '';
  if (key === PAGE_KEY) return { json: refusal('USERKEY_PLAT_NOMATCH', '10009') };
  if (!/^[0-9a-f]{32}$/.test(key)) return { json: refusal('INVALID_USER_KEY', '10001') };
  return { json: endpoint(request) };
};
