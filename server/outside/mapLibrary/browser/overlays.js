/* Objects on a map. Each has `attach(map)` and `detach()`, and returns its `points()` for fitting the view. */

/** Rejects what the original library's type definitions don't allow: it would fail or have no effect there. */
function demand(isFine, what) {
  if (!isFine) throw new TypeError(what);
}
const demandNoOthers = (options) =>
  demand(Object.keys(options).length === 0, `no such option: ${Object.keys(options)}`);

class LngLat {
  constructor(lng, lat) {
    Object.assign(this, { lng, lat });
  }
  getLng() {
    return this.lng;
  }
  getLat() {
    return this.lat;
  }
}

class Bounds {
  constructor(southWest, northEast) {
    Object.assign(this, { southWest, northEast });
  }
  getSouthWest() {
    return this.southWest;
  }
  getNorthEast() {
    return this.northEast;
  }
}

class Pixel {
  constructor(x, y) {
    Object.assign(this, { x, y });
  }
}

/** Converts a position, given as `[lng, lat]` or as an object of the library. */
const inward = (position) =>
  Array.isArray(position) ? L.latLng(position[1], position[0]) : L.latLng(position.lat, position.lng);
const outward = ({ lng, lat }) => new LngLat(lng, lat);
/** Like `inward`, for calls that only accept `[lng, lat]`. */
const plainInward = (position) => {
  demand(Array.isArray(position), 'a position is [lng, lat] here');
  return inward(position);
};

class Speaker {
  #listeners = {};
  on(name, listener) {
    (this.#listeners[name] ??= []).push(listener);
  }
  emit(name, event = {}) {
    for (const listener of this.#listeners[name] ?? []) listener({ type: name, target: this, ...event });
  }
}

class Overlay extends Speaker {
  map = null;
  setMap(map) {
    if (this.map) {
      this.map.overlays.delete(this);
      this.detach();
    }
    this.map = map;
    if (map) {
      map.overlays.add(this);
      this.attach(map);
    }
  }
  points() {
    return [];
  }
}

const ANCHORS = { center: '-50%, -50%', 'bottom-center': '-50%, -100%', 'top-center': '-50%, 0' };
const markerOfElement = new WeakMap();

/** Shown by the map's `MarkerLayer`. */
class Marker extends Overlay {
  #element = null;

  constructor({
    position,
    offset = new Pixel(0, 0),
    zIndex = 12,
    extData,
    content,
    anchor,
    title,
    label,
    ...others
  }) {
    super();
    demandNoOthers(others);
    demand(!label || (label.offset && label.direction), 'a label has an offset and a direction');
    const look = { content, anchor, title, label };
    Object.assign(this, { position: inward(position), offset, zIndex, extData, look });
  }
  /** Made when it is first shown. */
  get element() {
    if (this.#element) return this.#element;
    const { content, anchor = content ? 'top-left' : 'bottom-center', title, label } = this.look;
    const element = (this.#element = L.DomUtil.create('div', 'amap-marker'));
    element.innerHTML = content ?? '<div class="amap-pin"></div>';
    if (label) L.DomUtil.create('div', 'amap-marker-label', element).innerHTML = label.content;
    if (title) element.title = title;
    if (ANCHORS[anchor]) element.style.transform = `translate(${ANCHORS[anchor]})`;
    element.style.zIndex = this.zIndex;
    markerOfElement.set(element, this);
    return element;
  }
  attach(map) {
    map.markers.put(this);
  }
  detach() {
    this.map.markers.drop(this);
  }
  points() {
    return [this.position];
  }
  getPosition() {
    return outward(this.position);
  }
  setPosition(position) {
    this.position = plainInward(position);
    this.map?.markers.put(this);
  }
  getExtData() {
    return this.extData;
  }
}

/** Positions of the arrows on each segment, as fractions of its length. */
const ARROWS_AT = [0.25, 0.5, 0.75];

function arrowsOf(path) {
  return path.slice(1).flatMap((end, leg) => {
    const [from, to] = [path[leg], end].map((point) => L.CRS.EPSG3857.latLngToPoint(point, 0));
    const html = `<div style="rotate: ${Math.atan2(to.y - from.y, to.x - from.x)}rad">&gt;</div>`;
    const icon = L.divIcon({ className: 'amap-arrow', html, iconSize: [12, 12] });
    return ARROWS_AT.map((share) => {
      const point = L.CRS.EPSG3857.pointToLatLng(from.add(to.subtract(from).multiplyBy(share)), 0);
      return L.marker(point, { icon, pane: 'shadowPane', interactive: false, keyboard: false });
    });
  });
}

class Polyline extends Overlay {
  constructor({
    path,
    strokeColor,
    strokeWeight,
    strokeOpacity,
    lineJoin,
    lineCap = 'butt',
    showDir,
    ...others
  }) {
    super();
    demandNoOthers(others);
    this.path = path.map(inward);
    const look = { color: strokeColor, weight: strokeWeight, opacity: strokeOpacity, lineJoin, lineCap };
    const line = L.polyline(this.path, { ...look, className: 'amap-line', interactive: false });
    this.layer = L.layerGroup([line, ...(showDir ? arrowsOf(this.path) : [])]);
  }
  attach(map) {
    this.layer.addTo(map.leaflet);
  }
  detach() {
    this.layer.remove();
  }
  points() {
    return this.path;
  }
}

class Satellite extends Overlay {
  layer = ground('satellite', 2);
  attach(map) {
    this.layer.addTo(map.leaflet);
  }
  detach() {
    this.layer.remove();
  }
}

/** One is open at a time. */
class InfoWindow {
  constructor({ content, offset = new Pixel(0, 0), closeWhenClickMap = false, ...others }) {
    demandNoOthers(others);
    Object.assign(this, { content, closeWhenClickMap });
    this.popup = L.popup({ offset: [offset.x, offset.y], closeOnClick: false, maxWidth: 260 });
  }
  open(map, position) {
    map.bubble = this;
    this.popup.setContent(this.content).setLatLng(plainInward(position)).openOn(map.leaflet);
  }
  close() {
    this.popup.close();
  }
}
