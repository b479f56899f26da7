import { AMAP } from '@/config';
import type { MapPosition } from '@/features/maps';
import { mapPage, nameTagStyle } from '@/features/maps/pages';
import { type Fields, firstFilled } from '@/records/base/fields';
import { getMapStatusColor, MAP_STATUS_COLORS } from '@/records/vocabulary/statusColors';
import { hues } from '@/ui/basics/theme';

const STYLE = nameTagStyle({
  height: 32,
  minWidth: 40,
  maxWidth: 80,
  padding: 8,
  fontSize: 11,
  fontWeight: 600,
  rim: 3,
  rimOpacity: 0.8,
  pointer: 6,
});

const SETUP = `
let { leads, userLocation } = initial;
const statusColors = new Map(Object.entries(initial.statusColors));

function startCentre() {
  if (hasPosition(userLocation)) return pointOf(userLocation);
  const points = leads.filter(hasPosition).map(pointOf);
  const average = (axis) => points.reduce((sum, point) => sum + point[axis], 0) / points.length;
  return points.length > 0 ? [average(0), average(1)] : [75.9898, 39.4677];
}

const map = new AMap.Map('container', { zoom: userLocation ? 12 : 9, center: startCentre(), viewMode: '2D' });
const showUser = userDot(map, 20, '${hues.danger.bright}');`;

/** Only what lies in the view or near it has a marker, and one that would look the same is not made again. */
const DRAWING = `
const VIEW_MARGIN = 0.15;
const FIT_PADDING = 50;
const markers = new Map();
const drawInSlices = slicedDrawing();
let isFitted = false;

function viewTest() {
  try {
    const bounds = map.getBounds();
    const [northEast, southWest] = [bounds.getNorthEast(), bounds.getSouthWest()];
    const within = (least, most) => {
      const margin = VIEW_MARGIN * (most - least);
      return (value) => value >= least - margin && value <= most + margin;
    };
    const hasLat = within(southWest.getLat(), northEast.getLat());
    const hasLng = within(southWest.getLng(), northEast.getLng());
    return (lead) => hasLat(lead.lat) && hasLng(lead.lng);
  } catch (error) {
    return () => true;
  }
}

const looksAlike = (one, other) => ['lat', 'lng', 'status', 'name'].every((field) => one[field] === other[field]);

function drawMarker(lead) {
  const marker = new AMap.Marker({
    position: pointOf(lead),
    content: nameTag(lead.name, statusColors.get(lead.status) || initial.otherColor),
    offset: new AMap.Pixel(-16, -16),
    extData: lead,
  });
  marker.on('click', () => send({ type: 'markerClick', customerId: lead.id }));
  marker.setMap(map);
  markers.set(lead.id, marker);
}

function render() {
  const placed = leads.filter(hasPosition);
  const inView = new Map(placed.filter(viewTest()).map((lead) => [lead.id, lead]));
  const gone = [...markers].filter(([id, marker]) => !inView.has(id) || !looksAlike(marker.getExtData(), inView.get(id)));
  for (const [id] of gone) markers.delete(id);
  if (gone.length > 0) map.remove(gone.map(([, marker]) => marker));
  if (!isFitted && placed.length > 0) {
    isFitted = true;
    fitView(map, [...placed, userLocation], FIT_PADDING);
  }
  // Also with nothing to draw: the pass before may still have leads to come that are no longer wanted.
  drawInSlices([...inView.values()].filter((lead) => !markers.has(lead.id)), drawMarker);
}`;

const MESSAGES = `
const VIEW_REST_MS = 120;
let viewChange;

onAppMessages({
  updateMarkers({ customers }) {
    leads = Array.isArray(customers) ? customers.filter(Boolean) : [];
    render();
  },
  updateUserLocation({ location }) {
    userLocation = location;
    showUser(location);
  },
  centerOnMarker({ customerId }) {
    const lead = leads.find(({ id }) => id === customerId);
    if (hasPosition(lead)) map.setZoomAndCenter(15, pointOf(lead));
  },
});

Object.assign(window, {
  handleNavigate: (lat, lng, name, address) => send({ type: 'navigate', lat, lng, name, address }),
  handleViewDetail: (customerId) => send({ type: 'viewDetail', customerId }),
  handleCall: (phone) => send({ type: 'call', phone }),
});

for (const event of ['moveend', 'zoomend']) {
  map.on(event, () => {
    clearTimeout(viewChange);
    viewChange = setTimeout(render, VIEW_REST_MS);
  });
}
map.on('click', () => send({ type: 'mapClick' }));
showUser(userLocation);
render();`;

const builtIn = (lead: Fields) => ({
  id: lead.id,
  name: firstFilled(lead, 'customer_name', 'shop_sign_name', 'shop_name', 'name') ?? '未命名',
  lat: firstFilled(lead, 'lat', 'latitude'),
  lng: firstFilled(lead, 'lng', 'longitude'),
  status: firstFilled(lead, 'status', 'call_status', 'customer_status') ?? '未联系',
  address: firstFilled(lead, 'address', 'shop_address') ?? '',
  contact: lead.contact_person || '',
  phone: lead.phone || '',
});

/** The leads and the user that it begins with can also be sent later. */
export const generateAmapHtml = (
  leads: readonly Fields[],
  userLocation: MapPosition | null,
  webKey: string = AMAP.webKey,
): string =>
  mapPage({
    title: '外呼地图',
    webKey,
    isScalable: false,
    style: STYLE,
    initial: {
      leads: leads.map(builtIn),
      userLocation,
      statusColors: MAP_STATUS_COLORS,
      otherColor: getMapStatusColor(''),
    },
    script: SETUP + DRAWING + MESSAGES,
  });
