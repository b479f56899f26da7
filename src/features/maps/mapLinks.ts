import { AMAP } from '@/config';
import { openFirstLink } from '@/core/navigation/firstLink';
import { openInAppBrowser } from '@/platform/inAppBrowser';
import { openLink } from '@/platform/linking';
import { showAlert } from '@/ui/dialogs';

/** Opens a destination, a search or a route in the AMap app, or on its website if the app doesn't open. */

type Coordinate = number | string | null | undefined;

/** A position from a record, in GCJ-02. Coordinates that are 0 or not a number count as missing. */
interface MapPoint {
  lat?: Coordinate;
  lng?: Coordinate;
  name?: string | null;
}

interface Place {
  lat: number;
  lng: number;
  name: string;
}

const sourceApplication = 'Kelvane';

function placeOf({ lat, lng, name }: MapPoint): Place | null {
  const [latitude, longitude] = [Number(lat), Number(lng)];
  return latitude && longitude ? { lat: latitude, lng: longitude, name: name || '' } : null;
}

/** Builds a link without the undefined values. Texts must be escaped already, separators of lists not. */
const link = (start: string, query: Record<string, string | number | undefined>): string => {
  const pairs = Object.entries(query).filter(([, value]) => value !== undefined);
  return `${start}?${pairs.map(([name, value]) => `${name}=${value}`).join('&')}`;
};

const escaped = encodeURIComponent;

async function openFirst(links: string[]): Promise<void> {
  if (await openFirstLink(links)) return;
  showAlert('提示', '未能打开高德地图，请确认已安装「高德地图」App', [
    { text: '取消', style: 'cancel' },
    { text: '去下载', onPress: () => void openLink(AMAP.homePage).catch(() => undefined) },
  ]);
}

const navigateInApp = ({ lat, lng }: Place, poiname: string): string =>
  link('androidamap://navi', { sourceApplication, poiname, lat, lon: lng, dev: 0, style: 2 });

const navigateOnWeb = (way: { from?: string; to: string; via?: string }): string =>
  link(`${AMAP.linkBase}/navigation`, { ...way, mode: 'car', coordinate: 'gaode', src: 'crm' });

export async function openAmapNavigation(point: MapPoint): Promise<void> {
  const place = placeOf(point);
  if (!place) return showAlert('提示', '该客户暂无坐标信息，无法导航');
  const { lat, lng } = place;
  const dname = escaped(place.name || '目的地');
  await openFirst([
    navigateInApp(place, dname),
    link('amapuri://route/plan/', { sourceApplication, dlat: lat, dlon: lng, dname, dev: 0, t: 0 }),
    navigateOnWeb({ to: `${lng},${lat},${dname}` }),
  ]);
}

export async function openAmapSearch(text: string | null | undefined, place?: string | null): Promise<void> {
  if (!text) return showAlert('提示', '暂无地址信息');
  const keyword = escaped(text);
  const city = place ? escaped(place) : undefined;
  await openFirst([
    link('androidamap://poi', { sourceApplication, keywords: keyword, city, dev: 0 }),
    link('androidamap://keywordNavi', { sourceApplication, keyword, city, dev: 0 }),
    link('amapuri://search', { sourceApplication, keywords: keyword, city, dev: 0 }),
    link(`${AMAP.linkBase}/search`, { keyword, city, src: 'crm' }),
  ]);
}

/** Shows a place on the platform's web map, in the in-app browser, or else opens the platform's home page. */
export async function openAmapMarker({ lat, lng, name }: Place): Promise<void> {
  const query = { position: `${lng},${lat}`, name: escaped(name), callnative: 1 };
  try {
    await openInAppBrowser(link(`${AMAP.linkBase}/marker`, query));
  } catch (error) {
    console.error('Failed to open map in external browser:', error);
    await openLink(AMAP.homePage).catch(() => undefined);
  }
}

/** Opens a route from the first point with coordinates to the last, through those in between. */
export async function openAmapRoute(points: readonly MapPoint[] | null | undefined): Promise<void> {
  if (!points?.length) return showAlert('提示', '暂无路线信息');
  const places = points.map(placeOf).filter((place) => place !== null);
  const [start, end] = [places[0], places.at(-1)];
  if (!start || !end) return showAlert('提示', '没有有效的坐标信息');
  const sname = escaped(start.name || '起点');
  const dname = escaped(end.name || '目的地');
  const between = places.slice(1, -1);
  const list = (work: (place: Place) => string | number) => between.map(work).join('|') || undefined;

  await openFirst([
    link('amapuri://route/plan/', {
      sourceApplication,
      sid: 'BGVIS1',
      slat: start.lat,
      slon: start.lng,
      sname,
      did: 'BGVIS2',
      dlat: end.lat,
      dlon: end.lng,
      dname,
      dev: 0,
      t: 0,
      vian: between.length || undefined,
      vialons: list(({ lng }) => lng),
      vialats: list(({ lat }) => lat),
      vianames: list(({ name }) => escaped(name || '途经点')),
    }),
    navigateInApp(end, dname),
    navigateOnWeb({
      from: `${start.lng},${start.lat},${sname}`,
      to: `${end.lng},${end.lat},${dname}`,
      via: list(({ lat, lng }) => `${lng},${lat}`),
    }),
  ]);
}

export const openAmapMultiNavigation = (start: MapPoint, stops: readonly MapPoint[]): Promise<void> =>
  openAmapRoute([start, ...stops]);
