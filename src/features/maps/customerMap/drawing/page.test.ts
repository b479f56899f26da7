import { runInNewContext } from 'node:vm';

import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { ACTION_ADDRESS, addressedMessage } from '../../page/bridge';
import { generateAmapHtml } from './page';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Runs the page as in a web view without a message channel, with a fake map library that records calls. */
function openPage() {
  const seen = { drawn: new Set<object>(), made: 0, fits: 0, asked: [] as string[] };
  class Drawn {
    constructor(readonly options: object) {
      seen.made++;
    }
    on() {}
    setMap = (map: unknown) => seen.drawn[map ? 'add' : 'delete'](this);
  }
  const location = { getLat: () => 39, getLng: () => 76 };
  const AMap = {
    Marker: Drawn,
    Polyline: Drawn,
    Pixel: class {},
    LngLat: class {},
    Bounds: class {},
    Map: class {
      on() {}
      setBounds = () => seen.fits++;
      setZoomAndCenter = () => seen.fits++;
    },
    Geocoder: class {
      getLocation(text: string, answer: (status: string, result: object) => void) {
        seen.asked.push(text);
        setTimeout(
          () => answer(text.includes('月球') ? 'no_data' : 'complete', { geocodes: [{ location }] }),
          10,
        );
      }
    },
  };
  let hear = (_: { data: string }) => {};
  const element = { appendChild: (): object => element };
  const document = {
    body: element,
    createElement: () => element,
    addEventListener: (_: string, listener: typeof hear) => (hear = listener),
  };
  const window = { AMap, document, setTimeout, clearTimeout, location: { href: '' }, addEventListener() {} };
  const [, script = ''] = /<script>(\n[^]*)<\/script>/.exec(generateAmapHtml('key')) ?? [];
  runInNewContext(script, Object.assign(window, { window, parent: window }));
  return { seen, window, send: (message: object) => hear({ data: JSON.stringify(message) }) };
}

it('the page sends messages through its URL when it has no other channel', () => {
  const { href } = openPage().window.location;
  expect(addressedMessage(href.replace(ACTION_ADDRESS, ''))).toEqual({ type: 'mapReady' });
});

it('draws markers in batches, and never redraws existing ones', () => {
  const { seen, send } = openPage();
  const customers = Array.from({ length: 300 }, (_, at) => ({
    id: `c${at}`,
    name: '沙县小吃',
    lat: 39,
    lng: 76,
  }));
  send({ type: 'updateMarkers', customers });
  expect(seen.made).toBe(120);
  send({ type: 'updateMarkers', customers: [...customers] });
  vi.runAllTimers();
  send({ type: 'updateSelection', selectedIds: ['c1', 'c2'] });
  expect(seen).toMatchObject({ made: 302, fits: 1, drawn: { size: 300 } });

  send({ type: 'updateRoute', showRoute: true });
  expect(seen.drawn.size).toBe(301);
  send({ type: 'updateSelection', selectedIds: ['c1'] });
  expect(seen.drawn.size).toBe(300);
  send({ type: 'updateMarkers', customers: customers.slice(0, 10) });
  expect(seen.drawn.size).toBe(10);
});

it('looks up each address once, falls back to the name, and fits the view at the end', () => {
  const { seen, send } = openPage();
  const customers = [
    { id: 'a', name: '甲', address: '新疆喀什市 甲路' },
    { id: 'b', name: '乙', address: '新疆喀什市甲路' },
    { id: 'c', name: '月球厂', address: '月球' },
    { id: 'd', name: '丁' },
  ];
  send({ type: 'updateMarkers', customers });
  vi.runAllTimers();
  expect(seen).toMatchObject({ fits: 1, drawn: { size: 1 } });
  send({ type: 'updateMarkers', customers });
  vi.runAllTimers();
  expect(seen).toMatchObject({ asked: ['喀什市 甲路', '月球', '喀什市月球厂'], drawn: { size: 2 } });
});
