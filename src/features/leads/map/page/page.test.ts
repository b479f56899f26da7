import { runInNewContext } from 'node:vm';

import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { generateAmapHtml } from './page';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Runs the page with a fake map library that records calls. Its view is one degree high and wide. */
function openPage(html = generateAmapHtml([], null)) {
  const seen = { drawn: new Set<Marker>(), made: 0, fits: 0, south: 39, start: {} };
  const listeners: Record<string, (event?: object) => void> = {};
  const on = (name: string, listener: () => void) => (listeners[name] = listener);
  const corner = (lat: number, lng: number) => ({ getLat: () => lat, getLng: () => lng });
  class Marker {
    constructor(readonly options: { extData?: { id: string }; content: string }) {
      seen.made++;
    }
    on() {}
    getExtData = () => this.options.extData;
    setMap = (map: unknown) => seen.drawn[map ? 'add' : 'delete'](this);
  }
  class Map {
    constructor(_: string, start: object) {
      seen.start = start;
    }
    on = on;
    remove = (gone: Marker[]) => gone.forEach((marker) => marker.setMap(null));
    setBounds = () => seen.fits++;
    setZoomAndCenter = () => seen.fits++;
    getBounds = () => ({
      getNorthEast: () => corner(seen.south + 1, 77),
      getSouthWest: () => corner(seen.south, 76),
    });
  }
  const window = {
    AMap: { Marker, Map, Pixel: class {}, LngLat: class {}, Bounds: class {} },
    ReactNativeWebView: { postMessage() {} },
    document: { addEventListener: on },
    addEventListener() {},
    setTimeout,
    clearTimeout,
  };
  const [, script = ''] = /<script>(\n[^]*?)<\/script>/.exec(html) ?? [];
  runInNewContext(script, Object.assign(window, { window, parent: window }));
  return {
    seen,
    listeners,
    ids: () => [...seen.drawn].map((marker) => marker.getExtData()?.id).join(' '),
    show: (customers: object[]) =>
      listeners.message!({ data: JSON.stringify({ type: 'updateMarkers', customers }) }),
  };
}

const lead = (id: string, more = {}) => ({ id, name: id, lat: 39.5, lng: 76.5, status: '待跟进', ...more });

it('draws markers in and near the view, updates them once it rests, and fits the view once', () => {
  const { seen, listeners, ids, show } = openPage();
  show([lead('nowhere', { lat: 0 })]);
  expect(seen.fits).toBe(0);
  const leads = [lead('in'), lead('margin', { lat: 40.14 }), lead('beyond', { lat: 40.16 })];
  show(leads);
  expect(ids()).toBe('in margin');

  seen.south = 40;
  listeners.moveend!();
  vi.advanceTimersByTime(100);
  listeners.zoomend!();
  vi.advanceTimersByTime(100);
  expect(ids()).toBe('in margin');
  vi.advanceTimersByTime(20);
  expect(ids()).toBe('margin beyond');
  expect(seen).toMatchObject({ made: 3, fits: 1 });
});

it('recreates a marker when its status changes, but not when its address does', () => {
  const { seen, show } = openPage();
  show([lead('a'), lead('b')]);
  show([lead('a', { address: '新地址' }), lead('b', { status: 'constructor' })]);
  expect(seen).toMatchObject({ made: 3, drawn: { size: 2 } });
  expect([...seen.drawn][1]!.options.content).toContain('#6B7280');
});

it('draws markers in batches, and skips those filtered out meanwhile', () => {
  const { seen, show } = openPage();
  const leads = Array.from({ length: 300 }, (_, at) => lead(`l${at}`));
  show(leads);
  expect(seen.made).toBe(120);
  show(leads.slice(0, 120));
  vi.runAllTimers();
  expect(seen.made).toBe(120);
  show(leads);
  vi.runAllTimers();
  expect(seen.made).toBe(300);
});

it('starts centred on its leads, and escapes their names and the API key', () => {
  const leads = [lead('a', { name: '</script>', lat: 39.25 }), lead('b', { lat: 39.75 })];
  const html = generateAmapHtml(leads, null, '"><script>');
  const { seen } = openPage(html);
  expect(html.match(/<script/g)).toHaveLength(4);
  expect(seen.start).toMatchObject({ zoom: 9, center: [76.5, 39.5] });
  expect([...seen.drawn][0]!.options.content).toContain('>&#60;/scri...<');
});
