import { MAP_STATUS_COLORS } from '@/records/vocabulary/statusColors';
import { hues } from '@/ui/basics/theme';

import type { MapPosition } from '../../geocoding';
import { mapPage } from '../../page/frame';
import { nameTagStyle } from '../../page/toolkit';
import type { MapTheme } from './colouring';
import type { MapMarker } from './markers';

/** Stands for the user where no position can be had. */
export const DEFAULT_MAP_CENTER: MapPosition = { lat: 39.4704, lng: 75.9893 };

/** What a page may begin with; all of it can also be sent later. */
export interface PageStart extends MapTheme {
  customers: readonly MapMarker[];
  userLocation: MapPosition | null;
  selectedIds: readonly string[];
  /** A line through the selected customers. */
  showRoute: boolean;
  selectionMode: boolean;
}

const EMPTY: PageStart = {
  customers: [],
  userLocation: null,
  selectedIds: [],
  showRoute: false,
  selectionMode: false,
  colorBy: 'group',
  teamColors: {},
  teamNames: {},
  groupColors: {},
  groupNames: {},
  ownerGroupMap: {},
};

const STYLE = nameTagStyle({
  height: 26,
  minWidth: 34,
  maxWidth: 72,
  padding: 4,
  fontSize: 10,
  fontWeight: 700,
  rim: 2,
  rimOpacity: 0.5,
  pointer: 5,
});

const SETUP = String.raw`
const state = initial;
const FIT_PADDING = 50;

const centre = [state.userLocation, state.customers[0], state.defaultCentre].find(hasPosition);
const map = new AMap.Map('container', { zoom: 12, center: pointOf(centre), viewMode: '2D' });
const showUser = userDot(map, 20, '${hues.primary.bright}');

const withoutBlanks = (text) => String(text || '').replace(/\s/g, '');
const entryWithId = (id) => state.customers.find((entry) => String(entry.id) === String(id));
const fitTo = (entries) => fitView(map, [...entries, state.userLocation], FIT_PADDING);
const moveTo = (place, zoom) => hasPosition(place) && map.setZoomAndCenter(zoom, pointOf(place));`;

/** Tags by id. One that would look the same and stand at the same place is never made again. */
const TAGS = `
const tags = new Map();
const drawInSlices = slicedDrawing();
let selected = new Set(state.selectedIds);

const colorIn = (table, key) => (typeof table[key] === 'string' ? table[key] : '');

function colorOf({ status, teamId, groupId, ownerUserId }) {
  if (state.colorBy === 'team') return colorIn(state.teamColors, teamId) || '#9CA3AF';
  if (state.colorBy !== 'group') return colorIn(state.statusColors, status) || '#6B7280';
  return colorIn(state.groupColors, groupId) || colorIn(state.groupColors, state.ownerGroupMap[ownerUserId]) || '#9CA3AF';
}

const keyOf = (entry) => String(entry.id || entry.name);
const lookOf = (entry) => colorOf(entry) + selected.has(entry.id) + entry.name;
const standsAt = (tag, entry) => tag.lat === entry.lat && tag.lng === entry.lng;

function isDrawn(entry) {
  const tag = tags.get(keyOf(entry));
  return Boolean(tag) && standsAt(tag, entry) && tag.look === lookOf(entry);
}

function addSingleMarker(entry) {
  if (!hasPosition(entry)) return;
  const look = lookOf(entry);
  const old = tags.get(keyOf(entry));
  let marker = old && old.marker;
  if (old && old.look === look) marker.setPosition(pointOf(entry));
  else {
    if (marker) marker.setMap(null);
    const isSelected = selected.has(entry.id);
    marker = new AMap.Marker({
      position: pointOf(entry),
      content: nameTag(entry.name, colorOf(entry), isSelected),
      offset: new AMap.Pixel(-16, -16),
      zIndex: isSelected ? 110 : 100,
      extData: entry,
    });
    marker.on('click', () => send({ type: 'markerClick', customerId: entry.id }));
    marker.setMap(map);
  }
  tags.set(keyOf(entry), { marker, look, lat: entry.lat, lng: entry.lng });
}

/** Each customer once: by id, and by name unless the telephone numbers differ. */
function distinct(entries) {
  const ids = new Set();
  const phonesByName = new Map();
  return entries.filter((entry) => {
    const [id, name, phone] = [String(entry.id || ''), withoutBlanks(entry.name), withoutBlanks(entry.phone)];
    const phones = phonesByName.get(name) || [];
    if (ids.has(id) || phones.some((seen) => !seen || !phone || seen === phone)) return false;
    if (id) ids.add(id);
    if (name) phonesByName.set(name, [...phones, phone]);
    return true;
  });
}

let entries = [];

function addMarkers(fitsView) {
  const queue = entries.filter((entry) => !hasPosition(entry) && claimAddress(entry));
  const placed = entries.filter(hasPosition);
  const wanted = new Set(placed.map(keyOf));
  for (const [key, { marker }] of tags) {
    if (wanted.has(key)) continue;
    marker.setMap(null);
    tags.delete(key);
  }

  const fit = () => fitsView && entries.length > 0 && fitTo(entries);
  if (queue.length > 0) geocodeInTurn(queue, fit);
  else fit();
  drawInSlices(placed.filter((entry) => !isDrawn(entry)), addSingleMarker);
}`;

/** For entries that come with an address alone. */
const GEOCODING = `
const GAP_MS = 100;
const FIT_AFTER_MS = 200;
/** By address; null while it is asked for, and for good when it was not found. */
const positions = new Map();

/** Gives the entry the position that is known for its address; answers whether it is the one to ask for it. */
function claimAddress(entry) {
  const key = withoutBlanks(entry.address);
  if (!key) return false;
  const isNew = !positions.has(key);
  if (isNew) positions.set(key, null);
  else Object.assign(entry, positions.get(key));
  return isNew;
}

function geocodeInTurn(queue, onEnd) {
  const geocoder = new AMap.Geocoder({ city: '喀什市' });
  const ask = (entry, text, onAnswer) =>
    geocoder.getLocation(text, (status, result) => {
      const found = status === 'complete' && result.geocodes && result.geocodes[0];
      if (found) {
        const position = { lat: found.location.getLat(), lng: found.location.getLng() };
        positions.set(withoutBlanks(entry.address), position);
        const present = entries.find((other) => keyOf(other) === keyOf(entry));
        if (present) addSingleMarker(hasPosition(present) ? present : Object.assign(present, position));
      }
      if (onAnswer) onAnswer(Boolean(found));
    });
  const askAt = (at) => {
    const entry = queue[at];
    if (!entry) return void setTimeout(onEnd, FIT_AFTER_MS);
    ask(entry, String(entry.address).replace(/^(新疆维吾尔自治区|新疆|喀什地区)/, '').trim(), (isFound) => {
      if (!isFound) ask(entry, '喀什市' + entry.name);
      setTimeout(() => askAt(at + 1), GAP_MS);
    });
  };
  askAt(0);
}`;

const MESSAGES = `
let line = null;

function drawRoute() {
  if (line) line.setMap(null);
  line = null;
  if (!state.showRoute || selected.size < 2) return;
  const way = [state.userLocation, ...[...selected].map(entryWithId)].filter(hasPosition);
  if (way.length < 2) return;
  line = routeLine(way, 4);
  line.setMap(map);
  fitView(map, way, FIT_PADDING);
}

function applyMapTheme(theme) {
  if (!theme) return;
  try {
    for (const field of ['colorBy', 'teamColors', 'teamNames', 'groupColors', 'groupNames', 'ownerGroupMap']) {
      if (theme[field]) state[field] = theme[field];
    }
    addMarkers(false);
  } catch (error) {
    console.warn('applyMapTheme 失败', error);
  }
}

/** Who stands where: only a change of that is a reason to move the view. */
let places = null;

function updateMarkers({ customers, selectedIds, keepsView }) {
  const before = places;
  places = customers.map(({ id, lat, lng }) => id + ':' + lat + ':' + lng).join();
  state.customers = customers;
  entries = distinct(customers);
  if (selectedIds) selected = new Set(selectedIds);
  addMarkers(!keepsView && places !== before);
}

onAppMessages({
  updateMarkers,
  updateSelection({ selectedIds }) {
    selected = new Set(selectedIds);
    addMarkers(false);
    drawRoute();
  },
  updateTheme: ({ theme }) => applyMapTheme(theme),
  updateRoute({ showRoute }) {
    state.showRoute = showRoute;
    drawRoute();
  },
  updateUserLocation({ location }) {
    state.userLocation = location;
    showUser(location);
  },
  centerOnMarker: ({ customerId }) => moveTo(entryWithId(customerId), 15),
  centerOnCoords({ lat, lng, zoom, customerId }) {
    if (!hasPosition({ lat, lng })) return;
    moveTo({ lat, lng }, zoom || 16);
    const entry = entryWithId(customerId);
    try {
      if (entry && !hasPosition(entry)) addSingleMarker(Object.assign(entry, { lat, lng }));
    } catch (error) {
      console.warn('补画 marker 失败', error);
    }
  },
  centerOnUser: () => moveTo(state.userLocation, 15),
  updateSelectionMode: ({ selectionMode }) => (state.selectionMode = selectionMode),
});

Object.assign(window, {
  applyMapTheme,
  addSingleMarker,
  handleNavigate: (lat, lng, name, address) => send({ type: 'navigate', lat, lng, name, address }),
  handleViewDetail: (customerId) => send({ type: 'viewDetail', customerId }),
});

showUser(state.userLocation);
updateMarkers(state);
drawRoute();
map.on('click', ({ lnglat }) => send({ type: 'mapClick', lat: lnglat.getLat(), lng: lnglat.getLng() }));
addButtons([...zoomButtons(map), satelliteButton(map)]);`;

export const generateAmapHtml = (amapKey: string, start: Partial<PageStart> = {}): string =>
  mapPage({
    title: '客户分布',
    webKey: amapKey,
    style: STYLE,
    initial: { ...EMPTY, ...start, statusColors: MAP_STATUS_COLORS, defaultCentre: DEFAULT_MAP_CENTER },
    script: SETUP + TAGS + GEOCODING + MESSAGES,
  });
