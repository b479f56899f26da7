import type { MapPosition } from '../geocoding';
import type { PageKit } from '../page/kit.page';

interface DrawnStop extends MapPosition {
  id: string;
  name: string;
  address: string;
  phone: string;
  /** Number in the list. */
  order: number;
}

interface Initial {
  stops: readonly DrawnStop[];
  /** The user's position. */
  position: MapPosition | null;
  userColor: string;
}

export default function drawRoute(kit: PageKit, { stops, position, userColor }: Initial) {
  const { escapeHtml, fitView, onAppMessages, pointOf, routeLine, send, userDot } = kit;
  const centre = position ?? stops[0] ?? { lng: 116.397428, lat: 39.90923 };
  const map = new AMap.Map('container', { zoom: 12, center: pointOf(centre), viewMode: '2D' });

  const showUser = userDot(map, 22, userColor);
  showUser(position);

  // Takes the stop's index, so that no text of the stop gets into an inline event handler.
  const navigateTo = (index: number) => {
    const { lat, lng, name, address } = stops[index]!;
    send({ type: 'navigate', lat, lng, name, address });
  };
  Object.assign(window, { navigateTo });

  stops.forEach((stop, index) => {
    const name = escapeHtml(stop.name);
    const marker = new AMap.Marker({
      position: pointOf(stop),
      content: `<div class="stop">${stop.order}<span>${name}</span></div>`,
      offset: new AMap.Pixel(-18, -18),
    });
    marker.on('click', () => {
      const title = `<b>${stop.order}. ${name}</b>`;
      const button = `<button onclick="navigateTo(${index})">导航到此</button>`;
      const content = `<div class="bubble">${title}${escapeHtml(stop.address || '暂无地址')}${button}</div>`;
      const offset = new AMap.Pixel(0, -18);
      new AMap.InfoWindow({ content, offset, closeWhenClickMap: true }).open(map, pointOf(stop));
      send({ type: 'markerClick', customerId: stop.id });
    });
    marker.setMap(map);
  });

  const way = position ? [position, ...stops] : stops;
  if (stops.length > 1) routeLine(way, 5, 'round').setMap(map);
  if (stops.length > 0) fitView(map, way, 60);

  map.on('click', () => send({ type: 'mapClick' }));
  onAppMessages({
    updateUserLocation: ({ location }: { location: MapPosition | null }) => showUser(location),
    centerOnMarker({ customerId }: { customerId: unknown }) {
      const stop = stops.find(({ id }) => id === String(customerId));
      if (stop) map.setZoomAndCenter(15, pointOf(stop));
    },
  });
}
