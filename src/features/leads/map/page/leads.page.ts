import type { MapPosition } from '@/features/maps';
import type { PageKit } from '@/features/maps/pages';

import type { LeadMarker } from './markers';

export type DrawnLead = Pick<LeadMarker, 'id' | 'name' | 'lat' | 'lng' | 'status'>;

interface Initial {
  leads: readonly DrawnLead[];
  userLocation: MapPosition | null;
  userColor: string;
  statusColors: Readonly<Record<string, string>>;
  /** Colour for any other status. */
  otherColor: string;
}

export default function drawLeads(kit: PageKit, initial: Initial) {
  const { hasPosition, onAppMessages, pointOf, send } = kit;
  let { leads, userLocation } = initial;
  const statusColors = new Map(Object.entries(initial.statusColors));

  function startCentre(): [number, number] {
    if (hasPosition(userLocation)) return pointOf(userLocation);
    const points = leads.filter(hasPosition).map(pointOf);
    const average = (axis: 0 | 1) => points.reduce((sum, point) => sum + point[axis], 0) / points.length;
    return points.length > 0 ? [average(0), average(1)] : [75.9898, 39.4677];
  }

  const zoom = userLocation ? 12 : 9;
  const map = new AMap.Map('container', { zoom, center: startCentre(), viewMode: '2D' });
  const showUser = kit.userDot(map, 20, initial.userColor);

  const VIEW_MARGIN = 0.15;
  const FIT_PADDING = 50;
  /** Markers by lead ID. Only leads in or near the visible area have one, and unchanged markers are reused. */
  const markers = new Map<string, AMap.Marker>();
  const drawInSlices = kit.slicedDrawing();
  let isFitted = false;

  function viewTest(): (place: MapPosition) => boolean {
    try {
      const bounds = map.getBounds();
      const [northEast, southWest] = [bounds.getNorthEast(), bounds.getSouthWest()];
      const within = (least: number, most: number) => {
        const margin = VIEW_MARGIN * (most - least);
        return (value: number) => value >= least - margin && value <= most + margin;
      };
      const hasLat = within(southWest.getLat(), northEast.getLat());
      const hasLng = within(southWest.getLng(), northEast.getLng());
      return ({ lat, lng }) => hasLat(lat) && hasLng(lng);
    } catch {
      return () => true;
    }
  }

  const looksAlike = (one: DrawnLead, other: DrawnLead | undefined) =>
    (['lat', 'lng', 'status', 'name'] as const).every((field) => one[field] === other?.[field]);

  function drawMarker(lead: DrawnLead & MapPosition): void {
    const marker = new AMap.Marker({
      position: pointOf(lead),
      content: kit.nameTag(lead.name, statusColors.get(lead.status) || initial.otherColor),
      offset: new AMap.Pixel(-16, -16),
      extData: lead,
    });
    marker.on('click', () => send({ type: 'markerClick', customerId: lead.id }));
    marker.setMap(map);
    markers.set(lead.id, marker);
  }

  function render(): void {
    const placed = leads.filter(hasPosition);
    const inView = new Map(placed.filter(viewTest()).map((lead) => [lead.id, lead]));
    const gone = Array.from(markers).filter(
      ([id, marker]) => !looksAlike(marker.getExtData() as DrawnLead, inView.get(id)),
    );
    for (const [id] of gone) markers.delete(id);
    if (gone.length > 0) map.remove(gone.map(([, marker]) => marker));
    if (!isFitted && placed.length > 0) {
      isFitted = true;
      kit.fitView(map, [...placed, userLocation], FIT_PADDING);
    }
    // Also ends the previous drawing, which may include leads that are now filtered out.
    drawInSlices(
      Array.from(inView.values()).filter(({ id }) => !markers.has(id)),
      drawMarker,
    );
  }

  const VIEW_REST_MS = 120;
  let viewChange: ReturnType<typeof setTimeout>;

  onAppMessages({
    updateMarkers({ customers }: { customers: unknown }) {
      leads = Array.isArray(customers) ? (customers.filter(Boolean) as DrawnLead[]) : [];
      render();
    },
    updateUserLocation({ location }: { location: MapPosition | null }) {
      userLocation = location;
      showUser(location);
    },
    centerOnMarker({ customerId }: { customerId: unknown }) {
      const lead = leads.find(({ id }) => id === customerId);
      if (hasPosition(lead)) map.setZoomAndCenter(15, pointOf(lead));
    },
  });

  Object.assign(window, {
    handleNavigate: (lat: unknown, lng: unknown, name: unknown, address: unknown) =>
      send({ type: 'navigate', lat, lng, name, address }),
    handleViewDetail: (customerId: unknown) => send({ type: 'viewDetail', customerId }),
    handleCall: (phone: unknown) => send({ type: 'call', phone }),
  });

  for (const event of ['moveend', 'zoomend'] as const) {
    map.on(event, () => {
      clearTimeout(viewChange);
      viewChange = setTimeout(render, VIEW_REST_MS);
    });
  }
  map.on('click', () => send({ type: 'mapClick' }));
  showUser(userLocation);
  render();
}
