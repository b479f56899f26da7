import type { MapPosition } from '../../geocoding';
import type { PageKit } from '../../page/kit.page';
import type { MapTheme } from './colouring';
import type { MapMarker } from './markers';

/** What a page may begin with; all of it can also be sent later. */
export interface PageStart extends MapTheme {
  customers: readonly MapMarker[];
  userLocation: MapPosition | null;
  selectedIds: readonly string[];
  /** Draws a line through the selected customers. */
  showRoute: boolean;
}

interface Initial extends PageStart {
  statusColors: Readonly<Record<string, string>>;
  userColor: string;
  defaultCentre: MapPosition;
}

interface Update {
  customers: readonly MapMarker[];
  selectedIds?: readonly string[];
  keepsView?: boolean;
}

export default function drawCustomers(kit: PageKit, initial: Initial) {
  const { hasPosition, onAppMessages, pointOf, send } = kit;
  const FIT_PADDING = 50;

  let { userLocation, showRoute } = initial;
  let selected = new Set(initial.selectedIds);
  const theme: MapTheme = { ...initial };
  /** The customers, each once. */
  let entries: MapMarker[] = [];

  const centre = [userLocation, initial.customers[0]].find(hasPosition) ?? initial.defaultCentre;
  const map = new AMap.Map('container', { zoom: 12, center: pointOf(centre), viewMode: '2D' });
  const showUser = kit.userDot(map, 20, initial.userColor);

  const keyOf = ({ id, name }: MapMarker) => String(id || name);
  const entryWithId = (id: unknown) => entries.find((entry) => String(entry.id) === String(id));
  const fitTo = (some: readonly MapMarker[]) => kit.fitView(map, [...some, userLocation], FIT_PADDING);
  const moveTo = (place: MapPosition | null | undefined, zoom: number) =>
    hasPosition(place) && map.setZoomAndCenter(zoom, pointOf(place));

  const colorIn = (table: Readonly<Record<string, string>>, key: string | undefined) =>
    key !== undefined && typeof table[key] === 'string' ? table[key] : '';

  function colorOf({ status, teamId, groupId, ownerUserId }: MapMarker): string {
    if (theme.colorBy === 'team') return colorIn(theme.teamColors, teamId) || '#9CA3AF';
    if (theme.colorBy !== 'group') return colorIn(initial.statusColors, status) || '#6B7280';
    const ownersGroup = theme.ownerGroupMap[ownerUserId];
    return colorIn(theme.groupColors, groupId) || colorIn(theme.groupColors, ownersGroup) || '#9CA3AF';
  }

  /** Markers by customer key. One that would look the same at the same position isn't created again. */
  const tags = new Map<string, MapPosition & { marker: AMap.Marker; look: string }>();
  const drawInSlices = kit.slicedDrawing();
  const lookOf = (entry: MapMarker) => colorOf(entry) + selected.has(entry.id) + entry.name;

  function isDrawn(entry: MapMarker): boolean {
    const tag = tags.get(keyOf(entry));
    return tag !== undefined && tag.lat === entry.lat && tag.lng === entry.lng && tag.look === lookOf(entry);
  }

  function makeMarker(entry: MapMarker): AMap.Marker {
    const isSelected = selected.has(entry.id);
    const marker = new AMap.Marker({
      position: pointOf(entry),
      content: kit.nameTag(entry.name, colorOf(entry), isSelected),
      offset: new AMap.Pixel(-16, -16),
      zIndex: isSelected ? 110 : 100,
      extData: entry,
    });
    marker.on('click', () => send({ type: 'markerClick', customerId: entry.id }));
    marker.setMap(map);
    return marker;
  }

  function addSingleMarker(entry: MapMarker): void {
    if (!hasPosition(entry)) return;
    const [old, look] = [tags.get(keyOf(entry)), lookOf(entry)];
    if (old?.look === look) old.marker.setPosition(pointOf(entry));
    else old?.marker.setMap(null);
    const marker = old?.look === look ? old.marker : makeMarker(entry);
    tags.set(keyOf(entry), { marker, look, lat: entry.lat, lng: entry.lng });
  }

  function addMarkers(fitsView: boolean): void {
    const queue = entries.filter((entry) => !hasPosition(entry) && claimAddress(entry));
    const placed = entries.filter(hasPosition);
    const wanted = new Set(placed.map(keyOf));
    tags.forEach(({ marker }, key) => {
      if (wanted.has(key)) return;
      marker.setMap(null);
      tags.delete(key);
    });

    const fit = () => {
      if (fitsView && entries.length > 0) fitTo(entries);
    };
    if (queue.length > 0) geocodeInTurn(queue, fit);
    else fit();
    drawInSlices(
      placed.filter((entry) => !isDrawn(entry)),
      addSingleMarker,
    );
  }

  const GAP_MS = 100;
  const FIT_AFTER_MS = 200;
  /** Positions by address, for customers without coordinates. Null until the address is found. */
  const positions = new Map<string, MapPosition | null>();
  const addressKeyOf = ({ address }: MapMarker) => String(address || '').replace(/\s/g, '');

  /** Sets the position if it is known. Returns true if the address is new and must be geocoded. */
  function claimAddress(entry: MapMarker): boolean {
    const key = addressKeyOf(entry);
    if (!key) return false;
    const isNew = !positions.has(key);
    if (isNew) positions.set(key, null);
    else Object.assign(entry, positions.get(key));
    return isNew;
  }

  function geocodeInTurn(queue: readonly MapMarker[], onEnd: () => void): void {
    const geocoder = new AMap.Geocoder({ city: '喀什市' });
    const ask = (entry: MapMarker, text: string, onAnswer?: (isFound: boolean) => void) =>
      geocoder.getLocation(text, (status, result) => {
        const found = status === 'complete' && result.geocodes?.[0];
        if (found) {
          const position = { lat: found.location.getLat(), lng: found.location.getLng() };
          positions.set(addressKeyOf(entry), position);
          const present = entries.find((other) => keyOf(other) === keyOf(entry));
          if (present) addSingleMarker(hasPosition(present) ? present : Object.assign(present, position));
        }
        onAnswer?.(Boolean(found));
      });
    const askAt = (at: number): void => {
      const entry = queue[at];
      if (!entry) return void setTimeout(onEnd, FIT_AFTER_MS);
      ask(entry, entry.address.replace(/^(新疆维吾尔自治区|新疆|喀什地区)/, '').trim(), (isFound) => {
        if (!isFound) ask(entry, `喀什市${entry.name}`);
        setTimeout(() => askAt(at + 1), GAP_MS);
      });
    };
    askAt(0);
  }

  let line: AMap.Polyline | null = null;

  function drawRoute(): void {
    line?.setMap(null);
    line = null;
    if (!showRoute || selected.size < 2) return;
    const way = [userLocation, ...Array.from(selected, entryWithId)].filter(hasPosition);
    if (way.length < 2) return;
    line = kit.routeLine(way, 4);
    line.setMap(map);
    kit.fitView(map, way, FIT_PADDING);
  }

  /** Applies a theme. Missing fields stay unchanged. */
  function applyMapTheme(given?: Partial<MapTheme>): void {
    if (!given) return;
    try {
      for (const [field, value] of Object.entries(given)) if (value) Object.assign(theme, { [field]: value });
      addMarkers(false);
    } catch (error) {
      console.warn('applyMapTheme 失败', error);
    }
  }

  /** All customers with their positions. The view moves only if this has changed. */
  let places: string | null = null;

  function updateMarkers({ customers, selectedIds, keepsView }: Update): void {
    const before = places;
    places = customers.map(({ id, lat, lng }) => `${id}:${lat}:${lng}`).join();
    const byKey = new Map<string, MapMarker>();
    for (const entry of customers) if (!byKey.has(keyOf(entry))) byKey.set(keyOf(entry), entry);
    entries = Array.from(byKey.values());
    if (selectedIds) selected = new Set(selectedIds);
    addMarkers(!keepsView && places !== before);
  }

  onAppMessages({
    updateMarkers,
    updateSelection({ selectedIds }: { selectedIds: readonly string[] }) {
      selected = new Set(selectedIds);
      addMarkers(false);
      drawRoute();
    },
    /** Fits the view to the selected customers and the user. */
    showSelection: () => fitTo(entries.filter(({ id }) => selected.has(id))),
    updateTheme: (message: { theme?: Partial<MapTheme> }) => applyMapTheme(message.theme),
    updateRoute(message: { showRoute: boolean }) {
      showRoute = message.showRoute;
      drawRoute();
    },
    updateUserLocation({ location }: { location: MapPosition | null }) {
      userLocation = location;
      showUser(location);
    },
    centerOnMarker: ({ customerId }: { customerId: unknown }) => moveTo(entryWithId(customerId), 15),
    centerOnCoords({ lat, lng, zoom, customerId }: MapPosition & { zoom?: number; customerId?: unknown }) {
      if (!hasPosition({ lat, lng })) return;
      moveTo({ lat, lng }, zoom || 16);
      const entry = entryWithId(customerId);
      try {
        if (entry && !hasPosition(entry)) addSingleMarker(Object.assign(entry, { lat, lng }));
      } catch (error) {
        console.warn('补画 marker 失败', error);
      }
    },
    centerOnUser: () => moveTo(userLocation, 15),
  });

  Object.assign(window, {
    applyMapTheme,
    addSingleMarker,
    handleNavigate: (lat: unknown, lng: unknown, name: unknown, address: unknown) =>
      send({ type: 'navigate', lat, lng, name, address }),
    handleViewDetail: (customerId: unknown) => send({ type: 'viewDetail', customerId }),
  });

  showUser(userLocation);
  updateMarkers(initial);
  drawRoute();
  map.on('click', ({ lnglat }: { lnglat: AMap.LngLat }) =>
    send({ type: 'mapClick', lat: lnglat.getLat(), lng: lnglat.getLng() }),
  );
  kit.addButtons([...kit.zoomButtons(map), kit.satelliteButton(map)]);
}
