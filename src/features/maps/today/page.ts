import { colors, dim, fixed, hues, radius, shadow, space, TOUCH } from '@/ui/basics/theme';

import type { MapPosition } from '../geocoding';
import { mapPage } from '../page/frame';
import { isLocated, type RouteStop } from './stops';

const STYLE = `
.stop { position: relative; box-sizing: border-box; width: 36px; height: 36px; border: 3px solid ${colors.surface};
  border-radius: 50%; background: ${fixed.route}; color: ${colors.onStrong}; font: bold 15px/30px sans-serif;
  text-align: center; box-shadow: ${shadow.float.boxShadow}; }
.stop span { position: absolute; top: 35px; left: 50%; box-sizing: border-box; max-width: 80px; padding: 0 ${space.xs}px;
  overflow: hidden; border-radius: ${radius.badge}px; background: ${dim.pictureLight}; font: 11px/18px sans-serif;
  white-space: nowrap; text-overflow: ellipsis; transform: translateX(-50%); }
.bubble { display: grid; gap: ${space.s}px; min-width: 160px; max-width: 220px; overflow-wrap: anywhere; font-size: 13px; }
.bubble b { padding-right: ${space.m}px; font-size: 15px; }
.bubble button { height: ${TOUCH}px; border-radius: ${radius.field}px; background: ${hues.primary.strong};
  color: ${colors.onStrong}; font-size: 15px; }`;

const SCRIPT = `
const { stops, position } = initial;
const centre = position || stops[0] || { lng: 116.397428, lat: 39.90923 };
const map = new AMap.Map('container', { zoom: 12, center: pointOf(centre), viewMode: '2D' });

const showUser = userDot(map, 22, '${hues.danger.bright}');
showUser(position);

// By its number: no text of a stop stands in a handler.
window.navigateTo = (index) => {
  const { lat, lng, name, address } = stops[index];
  send({ type: 'navigate', lat, lng, name, address });
};

stops.forEach((stop, index) => {
  const name = escapeHtml(stop.name);
  const marker = new AMap.Marker({
    position: pointOf(stop),
    content: '<div class="stop">' + stop.order + '<span>' + name + '</span></div>',
    offset: new AMap.Pixel(-18, -18),
  });
  marker.on('click', () => {
    const content = '<div class="bubble"><b>' + stop.order + '. ' + name + '</b>' +
      escapeHtml(stop.address || '暂无地址') + '<button onclick="navigateTo(' + index + ')">导航到此</button></div>';
    new AMap.InfoWindow({ content, offset: new AMap.Pixel(0, -18), closeWhenClickMap: true }).open(map, pointOf(stop));
    send({ type: 'markerClick', customerId: stop.id });
  });
  marker.setMap(map);
});

const way = position ? [position, ...stops] : stops;
if (stops.length > 1) routeLine(way, 5, 'round').setMap(map);
if (stops.length > 0) fitView(map, way, 60);

map.on('click', () => send({ type: 'mapClick' }));
onAppMessages({
  updateUserLocation: ({ location }) => showUser(location),
  centerOnMarker({ customerId }) {
    const stop = stops.find(({ id }) => id === String(customerId));
    if (stop) map.setZoomAndCenter(15, pointOf(stop));
  },
});`;

/** The stops that have a position, under the numbers that they have in the list. */
export function generateAmapHtml(
  stops: readonly RouteStop[],
  position: MapPosition | null,
  webKey: string,
): string {
  const drawn = stops.flatMap((stop, index) => {
    const { id, name, lat, lng, address, phone } = stop;
    return isLocated(stop) ? [{ id, name, lat, lng, address, phone, order: index + 1 }] : [];
  });
  return mapPage({
    title: '今日路线',
    webKey,
    style: STYLE,
    initial: { stops: drawn, position },
    script: SCRIPT,
  });
}
