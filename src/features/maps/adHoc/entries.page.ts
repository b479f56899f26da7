import type { PageKit } from '../page/kit.page';

interface Point {
  name: string;
  address?: string | null;
  lat?: number | null;
  lng?: number | null;
}

export default function drawEntries(kit: PageKit, points: readonly Point[]) {
  const { escapeHtml, fitView, hasPosition, pointOf } = kit;
  const located = points.filter(hasPosition);
  document.getElementById('tip')!.textContent = `客户路线图 · 共 ${located.length}/${points.length} 个已定位`;

  const centre = located[0] ?? { lng: 75.9893, lat: 39.4704 };
  const map = new AMap.Map('container', { zoom: 11, center: pointOf(centre) });

  for (const point of located) {
    const name = escapeHtml(point.name);
    const label = {
      content: `<div class="name">${name}</div>`,
      direction: 'top',
      offset: new AMap.Pixel(0, 0),
    };
    const marker = new AMap.Marker({ position: pointOf(point), title: point.name, label });
    marker.on('click', () => {
      const content = `<div class="bubble"><b>${name}</b><br>${escapeHtml(point.address || '未填地址')}</div>`;
      new AMap.InfoWindow({ content, offset: new AMap.Pixel(0, -28) }).open(map, pointOf(point));
    });
    marker.setMap(map);
  }
  if (located.length > 1) fitView(map, located, 60);
}
