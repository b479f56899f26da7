/* The map, and the library's public interface. */

/** The original starts at 3, where a narrow screen can't show both the sample customers and a user in America. */
const ZOOMS = { minZoom: 1, maxZoom: 18 };
/** Limits the zoom when the view is fitted to a single point. */
const CLOSEST_FIT = 17;
const FIT_PADDING = [60, 60, 60, 60];
/** Leaflet drops a move that is asked for while it animates another. */
const AT_ONCE = { animate: false };

// Deliberately without error handling: like the original, the library fails to start on a page without storage.
const visits = Number(localStorage.getItem('_AMap_visits')) + 1;
localStorage.setItem('_AMap_visits', visits);
if (!document.cookie.includes('_AMap=')) document.cookie = '_AMap=1';

class MapOfPage extends Speaker {
  overlays = new Set();
  bubble = null;

  constructor(elementId, { zoom, center, viewMode, ...others }) {
    super();
    demandNoOthers(others);
    const leaflet = (this.leaflet = L.map(elementId, {
      ...ZOOMS,
      zoom,
      center: plainInward(center),
      zoomControl: false,
      attributionControl: false,
      markerZoomAnimation: false,
      fadeAnimation: false,
    }));
    ground('street', 1).addTo(leaflet);
    L.control.scale({ imperial: false }).addTo(leaflet);

    this.markers = new MarkerLayer(leaflet);
    leaflet.on('moveend zoomend', ({ type }) => setTimeout(() => this.emit(type)));
    leaflet.on('click', (event) => this.#tapped(event));
    setTimeout(() => this.emit('complete'));
    // Lets tests and the console read the current view and the `overlays`.
    leaflet.getContainer().map = this;
  }

  #tapped({ latlng, originalEvent }) {
    const marker = markerOfElement.get(originalEvent.target.closest('.amap-marker'));
    if (marker) return marker.emit('click', { lnglat: marker.getPosition() });
    if (this.bubble?.closeWhenClickMap) this.bubble.close();
    this.emit('click', { lnglat: outward(latlng) });
  }

  add(overlays) {
    for (const overlay of [overlays].flat()) overlay.setMap(this);
  }
  remove(overlays) {
    for (const overlay of [overlays].flat()) overlay.setMap(null);
  }

  getCenter() {
    return outward(this.leaflet.getCenter());
  }
  getZoom() {
    return this.leaflet.getZoom();
  }
  getBounds() {
    const bounds = this.leaflet.getBounds();
    return new Bounds(outward(bounds.getSouthWest()), outward(bounds.getNorthEast()));
  }

  setZoomAndCenter(zoom, center) {
    // Without `reset` the map would be panned by whole pixels, and miss the exact centre.
    this.leaflet.setView(inward(center), zoom, { reset: true });
  }
  setCenter(center) {
    this.setZoomAndCenter(this.getZoom(), center);
  }
  setZoom(zoom) {
    this.leaflet.setZoom(zoom, AT_ONCE);
  }
  zoomIn() {
    this.setZoom(this.getZoom() + 1);
  }
  zoomOut() {
    this.setZoom(this.getZoom() - 1);
  }

  setBounds(bounds, _immediately, avoid) {
    demand(bounds instanceof Bounds, 'setBounds takes bounds');
    this.#fit([bounds.getSouthWest(), bounds.getNorthEast()].map(inward), avoid);
  }

  /** Fits the view to the given overlays; to all by default. */
  setFitView(overlays = [...this.overlays], _immediately, avoid) {
    demand(
      overlays.every((overlay) => overlay instanceof Overlay),
      'setFitView takes overlays',
    );
    this.#fit(
      overlays.flatMap((overlay) => overlay.points()),
      avoid,
    );
  }

  #fit(points, [top, right, bottom, left] = FIT_PADDING) {
    if (points.length === 0) return;
    const padding = { paddingTopLeft: [left, top], paddingBottomRight: [right, bottom] };
    this.leaflet.fitBounds(L.latLngBounds(points), { ...padding, ...AT_ONCE, maxZoom: CLOSEST_FIT });
  }
}

// Before the page's own styles, which win over it.
document.head.prepend(Object.assign(document.createElement('style'), { textContent: world.style }));

window.AMap = {
  Map: MapOfPage,
  LngLat,
  Bounds,
  Pixel,
  Marker,
  Polyline,
  InfoWindow,
  TileLayer: { Satellite },
  ...askedFor,
};
