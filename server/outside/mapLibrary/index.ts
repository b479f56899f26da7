import { readFileSync } from 'node:fs';
import path from 'node:path';

import { places } from '../../shared/places';
import type { SeenRequest } from '../../shared/wire';
import type { OutsideService } from '../index';
import { geocode, pois, reverseGeocode, searchPlaces, STREETS } from '../mapPlatform';

/** Paths are relative to the project's root, where this service is always started. */
const read = (...parts: string[]) => readFileSync(path.resolve(...parts), 'utf8');
const leaflet = (file: string) => read('node_modules/leaflet/dist', file);
const own = (file: string) => read('server/outside/mapLibrary/browser', file);

const labels = (named: readonly { name: string; lng: number; lat: number }[]) =>
  named.map(({ name, lng, lat }) => ({ name, lng, lat }));

/** Combines Leaflet and the files of `browser/` into one script, in which they share the variable `world`. */
function assemble(): string {
  const world = {
    style: leaflet('leaflet.css') + own('library.css'),
    counties: labels(places),
    pois: labels(pois),
    streets: STREETS,
  };
  return [
    leaflet('leaflet.js').replace(/\/\/# sourceMappingURL=.*/, ''),
    `(() => { const L = window.L.noConflict(); const world = ${JSON.stringify(world)};`,
    ...['ground.js', 'overlays.js', 'markerLayer.js', 'services.js', 'map.js'].map(own),
    '})();',
  ].join('\n');
}

let script: string | undefined;

const services: Record<string, (request: SeenRequest) => unknown> = {
  '/maps/geo': geocode,
  '/maps/regeo': reverseGeocode,
  '/maps/places': searchPlaces,
};

/** Simulates the map platform's JavaScript library, as far as the map pages need it, and its services. */
export const mapLibrary: OutsideService = (request) => {
  if (request.path === '/maps') return { type: 'text/javascript', text: (script ??= assemble()) };
  const service = services[request.path];
  return service && { json: service(request) };
};
