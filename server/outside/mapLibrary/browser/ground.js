/* The ground is drawn, not fetched: blocks, a grid of streets, and the names of the places that the services know. */

const TILE = 256;

const LOOKS = {
  street: {
    blocks: ['#f4f2ed', '#f1efe8', '#f4f2ed', '#ebe9e2', '#f4f2ed', '#dcebd2'],
    lane: '#fff',
    road: '#fbe3a6',
    name: '#4b5563',
    halo: '#fff',
  },
  satellite: {
    blocks: ['#46553a', '#5d6244', '#70694d', '#3b4d35', '#7b7257', '#54603f'],
    lane: '#8d8a7b',
    road: '#b3ad98',
    name: '#fff',
    halo: '#1f2937',
  },
};

/** Degrees between lanes, by zoom level; every fifth is a road. */
const laneStep = (zoom) => (zoom >= 14 ? 0.002 : 0.002 * 5 ** Math.ceil((14 - zoom) / 2.4));
/** Degrees between the streets that addresses name. */
const STREET_STEP = 0.01;
const STREET_NAMES_FROM = 14;
const POI_NAMES_FROM = 14;
const COUNTY_NAMES_FROM = 7;

/** Returns a number that looks random, but is always the same for a block. */
const scatter = (column, row) => Math.floor(Math.abs(Math.sin(column * 12.9898 + row * 78.233)) * 43758.5453);

/** The whole numbers whose multiples of the step lie in the range, and one more at each end. */
function stepsIn(from, to, step) {
  const first = Math.floor(from / step);
  return Array.from({ length: Math.ceil(to / step) - first + 1 }, (_, at) => first + at);
}

function drawTile(pen, { x, y, z: zoom }, look) {
  const corner = L.point(x * TILE, y * TILE);
  const at = (lng, lat) => L.CRS.EPSG3857.latLngToPoint(L.latLng(lat, lng), zoom).subtract(corner);
  const northWest = L.CRS.EPSG3857.pointToLatLng(corner, zoom);
  const southEast = L.CRS.EPSG3857.pointToLatLng(corner.add([TILE, TILE]), zoom);
  const step = laneStep(zoom);
  const columns = stepsIn(northWest.lng, southEast.lng, step);
  const rows = stepsIn(southEast.lat, northWest.lat, step);

  for (const column of columns) {
    for (const row of rows) {
      const from = at(column * step, (row + 1) * step);
      const to = at((column + 1) * step, row * step);
      pen.fillStyle = look.blocks[scatter(column, row) % look.blocks.length];
      pen.fillRect(from.x, from.y, to.x - from.x, to.y - from.y);
    }
  }
  for (const isRoad of [false, true]) {
    const width = isRoad ? 5 : 2;
    const drawn = (line) => (line % 5 === 0) === isRoad;
    pen.fillStyle = isRoad ? look.road : look.lane;
    for (const column of columns.filter(drawn))
      pen.fillRect(at(column * step, 0).x - width / 2, 0, width, TILE);
    for (const row of rows.filter(drawn)) pen.fillRect(0, at(0, row * step).y - width / 2, TILE, width);
  }

  Object.assign(pen, { textAlign: 'center', textBaseline: 'middle', lineWidth: 3, lineJoin: 'round' });
  Object.assign(pen, { fillStyle: look.name, strokeStyle: look.halo });
  const write = (text, point, font) => {
    if (Math.abs(point.x - TILE / 2) > TILE || Math.abs(point.y - TILE / 2) > TILE) return;
    pen.font = `${font} sans-serif`;
    pen.strokeText(text, point.x, point.y);
    pen.fillText(text, point.x, point.y);
  };
  if (zoom >= STREET_NAMES_FROM && y % 2 === 0) {
    for (const street of stepsIn(northWest.lng, southEast.lng, STREET_STEP)) {
      const left = at(street * STREET_STEP, 0).x;
      [...world.streets[Math.abs(street) % world.streets.length]].forEach((character, line) =>
        write(character, { x: left, y: 40 + line * 13 }, '11px'),
      );
    }
  }
  if (zoom >= POI_NAMES_FROM) {
    for (const { name, lng, lat } of world.pois) write(`• ${name}`, at(lng, lat), '11px');
  }
  if (zoom >= COUNTY_NAMES_FROM) {
    for (const { name, lng, lat } of world.counties) write(name, at(lng, lat).subtract([0, 18]), 'bold 14px');
  }
}

const Ground = L.GridLayer.extend({
  createTile(place) {
    const tile = document.createElement('canvas');
    tile.width = tile.height = TILE * devicePixelRatio;
    const pen = tile.getContext('2d');
    pen.scale(devicePixelRatio, devicePixelRatio);
    drawTile(pen, place, LOOKS[this.options.look]);
    return tile;
  },
});

const ground = (look, zIndex) =>
  new Ground({ look, zIndex, className: `amap-${look}`, updateWhenIdle: false });
