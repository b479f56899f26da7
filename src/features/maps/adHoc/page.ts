import { colors, radius, shadow, space } from '@/ui/basics/theme';

import { mapPage } from '../page/frame';
import type { TempRouteEntry } from './entries';

const STYLE = `
#tip { position: absolute; top: ${space.m}px; left: ${space.m}px; padding: 6px ${space.m}px; font-size: 13px;
  border-radius: ${radius.field}px; background: ${colors.surface}; box-shadow: ${shadow.float.boxShadow};
  pointer-events: none; }
.name { max-width: 120px; overflow: hidden; white-space: nowrap; text-overflow: ellipsis; }
.bubble { max-width: 220px; padding-right: ${space.m}px; overflow-wrap: anywhere; font-size: 13px; }`;

const SCRIPT = `
const located = initial.filter(hasPosition);
document.getElementById('tip').textContent = '客户路线图 · 共 ' + located.length + '/' + initial.length + ' 个已定位';

const map = new AMap.Map('container', { zoom: 11, center: pointOf(located[0] || { lng: 75.9893, lat: 39.4704 }) });

for (const point of located) {
  const name = escapeHtml(point.name);
  const label = { content: '<div class="name">' + name + '</div>', direction: 'top' };
  const marker = new AMap.Marker({ position: pointOf(point), title: point.name, label });
  marker.on('click', () => {
    const content = '<div class="bubble"><b>' + name + '</b><br>' + escapeHtml(point.address || '未填地址') + '</div>';
    new AMap.InfoWindow({ content, offset: new AMap.Pixel(0, -28) }).open(map, marker.getPosition());
  });
  map.add(marker);
}
if (located.length > 1) map.setFitView();`;

/** The entries, in the order of the route, under the key and the security code of the backend. */
export function routePage(entries: readonly TempRouteEntry[], webKey: string, securityCode: string): string {
  const points = entries.map(({ companyName, address, latitude, longitude }, order) => ({
    order,
    name: companyName,
    address,
    lat: latitude,
    lng: longitude,
  }));
  return mapPage({
    title: '客户路线图',
    webKey,
    securityCode,
    style: STYLE,
    body: '<div id="tip"></div>',
    initial: points,
    script: SCRIPT,
  });
}
