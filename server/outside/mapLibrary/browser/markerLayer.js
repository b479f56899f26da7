/* Markers are plain elements. Thousands of them stall a page, so of a crowd only those are shown that can be seen. */

const CROWD = 300;
/** In pixels: of the markers within such a cell the topmost hides the others. */
const CELL = { width: 32, height: 22 };
/** Margin around the view, as a fraction of its size, so that markers are already there when a drag starts. */
const AROUND_VIEW = 0.25;

class MarkerLayer {
  /** Every marker with its pixel, in the order in which they came. */
  #pixels = new Map();
  #shown = new Map();
  #isDue = false;

  constructor(leaflet) {
    this.leaflet = leaflet;
    leaflet.on('zoom viewreset', () => this.#pixels.forEach((_, marker) => this.put(marker)));
    leaflet.on('moveend', () => this.#showSoon());
  }

  put(marker) {
    this.#pixels.set(marker, this.leaflet.latLngToLayerPoint(marker.position));
    this.#showSoon();
  }

  drop(marker) {
    this.#pixels.delete(marker);
    this.#showSoon();
  }

  #showSoon() {
    if (!this.#isDue) queueMicrotask(() => this.show());
    this.#isDue = true;
  }

  #visible() {
    if (this.#pixels.size <= CROWD) return new Set(this.#pixels.keys());
    const corners = [[0, 0], this.leaflet.getSize()].map((corner) =>
      this.leaflet.containerPointToLayerPoint(corner),
    );
    const view = L.bounds(corners).pad(AROUND_VIEW);
    const near = [];
    const topmost = new Map();
    this.#pixels.forEach((pixel, marker) => {
      if (!view.contains(pixel)) return;
      near.push(marker);
      const cell = Math.floor(pixel.x / CELL.width) * 10_000 + Math.floor(pixel.y / CELL.height);
      if (marker.zIndex >= (topmost.get(cell)?.zIndex ?? -Infinity)) topmost.set(cell, marker);
    });
    return new Set(near.length <= CROWD ? near : topmost.values());
  }

  show() {
    this.#isDue = false;
    const visible = this.#visible();
    for (const marker of this.#shown.keys()) {
      if (visible.has(marker)) continue;
      marker.element.remove();
      this.#shown.delete(marker);
    }
    for (const marker of visible) {
      const pixel = this.#pixels.get(marker);
      if (this.#shown.get(marker) === pixel) continue;
      const { element, offset } = marker;
      element.style.left = `${pixel.x + offset.x}px`;
      element.style.top = `${pixel.y + offset.y}px`;
      if (!this.#shown.has(marker)) this.leaflet.getPane('markerPane').append(element);
      this.#shown.set(marker, pixel);
    }
  }
}
