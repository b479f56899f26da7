import { colors, fixed, hues, shadow, space, TOUCH } from '@/ui/basics/theme';

/**
 * What the script of every map page can call.
 *
 * - `send(message)` to the app; `onAppMessages({ type: (message) => … })` from it.
 * - `escapeHtml(text)`; `hasPosition(place)` and `pointOf(place)` for anything with `lat` and `lng`.
 * - `nameTag(name, color, isSelected)`: content of a marker; its sizes are the page's `nameTagStyle`.
 * - `userDot(map, size, color)` answers `show(position or null)`.
 * - `slicedDrawing()` answers `draw(items, drawOne)`, which first stops what it was still drawing.
 * - `fitView(map, places, padding)`; `routeLine(places, width, lineCap)` answers a line with arrows.
 * - `addButtons([[label, title, onTap(button)], …])`, a column at the lower right; `zoomButtons(map)` and
 *   `satelliteButton(map)` answer such entries.
 */
export const TOOLKIT = `
const inFrame = window.parent !== window;

function send(message) {
  const text = JSON.stringify(message);
  if (window.ReactNativeWebView) window.ReactNativeWebView.postMessage(text);
  else if (inFrame) window.parent.postMessage(text, '*');
  else window.location.href = messageAddress + encodeURIComponent(text);
}

function onAppMessages(handlers) {
  const hear = (event) => {
    // The phone's web view makes the event itself, and names no source.
    if (inFrame ? event.source !== window.parent : event.source) return;
    try {
      const message = typeof event.data === 'string' ? JSON.parse(event.data) : event.data;
      if (Object.keys(handlers).includes(message.type)) handlers[message.type](message);
    } catch (error) {
      console.warn('Message parse error:', error);
    }
  };
  window.addEventListener('message', hear);
  document.addEventListener('message', hear);
}

const escapeHtml = (text) => String(text).replace(/[&<>"']/g, (character) => '&#' + character.charCodeAt(0) + ';');

const isDegrees = (value) => isFinite(value) && Number(value) !== 0;
const hasPosition = (place) => Boolean(place) && isDegrees(place.lat) && isDegrees(place.lng);
const pointOf = (place) => [Number(place.lng), Number(place.lat)];

const TAG_CHARACTERS = 6;

function nameTag(name, color, isSelected) {
  const characters = Array.from(String(name || '未命名'));
  const label = characters.slice(0, TAG_CHARACTERS).join('') + (characters.length > TAG_CHARACTERS ? '...' : '');
  return '<div class="tag' + (isSelected ? ' selected' : '') + '" style="--color:' + escapeHtml(color) + '">' +
    escapeHtml(label) + '</div>';
}

function userDot(map, size, color) {
  let dot = null;
  return (position) => {
    if (dot) dot.setMap(null);
    dot = null;
    if (!hasPosition(position)) return;
    dot = new AMap.Marker({
      position: pointOf(position),
      content: '<div class="user" style="--color:' + color + ';--size:' + size + 'px"></div>',
      offset: new AMap.Pixel(-size / 2, -size / 2),
      zIndex: 999,
    });
    dot.setMap(map);
  };
}

const MARKER_CHUNK = 120;

function slicedDrawing() {
  let timer;
  return (items, drawOne) => {
    const drawFrom = (start) => {
      const end = start + MARKER_CHUNK;
      if (end < items.length) timer = setTimeout(() => drawFrom(end), 0);
      items.slice(start, end).forEach((item) => drawOne(item));
    };
    clearTimeout(timer);
    drawFrom(0);
  };
}

function fitView(map, places, padding) {
  const points = places.filter(hasPosition).map(pointOf);
  if (points.length > 0) map.setFitView(points, false, [padding, padding, padding, padding]);
}

const routeLine = (places, strokeWeight, lineCap) =>
  new AMap.Polyline({
    path: places.map(pointOf),
    strokeColor: '${fixed.route}',
    strokeWeight,
    strokeOpacity: 0.8,
    lineJoin: 'round',
    lineCap,
    showDir: true,
  });

function addButtons(buttons) {
  const column = document.body.appendChild(document.createElement('div'));
  column.className = 'buttons';
  for (const [label, title, onTap] of buttons) {
    const button = column.appendChild(document.createElement('button'));
    button.textContent = label;
    button.title = title;
    button.onclick = () => {
      try {
        onTap(button);
      } catch (error) {
        // The map stays as it is.
      }
    };
  }
}

function zoomButtons(map) {
  const doZoomIn = () => map.zoomIn();
  const doZoomOut = () => map.zoomOut();
  return [['＋', '放大', doZoomIn], ['－', '缩小', doZoomOut]];
}

function satelliteButton(map) {
  let layer = null;
  let isShown = false;
  const toggleLayer = (button) => {
    layer = layer || new AMap.TileLayer.Satellite();
    if (isShown) map.remove(layer);
    else map.add(layer);
    isShown = !isShown;
    button.className = isShown ? 'on' : '';
  };
  return ['🛰', '切换卫星图', toggleLayer];
}`;

/** Drawn over the button's sign, which a system without emoji shows as an empty box. */
const SATELLITE = encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="-10 -10 44 44" fill="none" stroke="#000" stroke-width="1.7" stroke-linecap="round"><path transform="rotate(45 12 12)" d="M9.5 6h5v10h-5zM0 8h6.5v6H0zM17.5 8H24v6h-6.5zM6.5 11h3m5 0h3M9 19.5q3 2 6 0M7 22q5 3.5 10 0"/></svg>',
);

export const TOOLKIT_STYLE = `
.user { box-sizing: border-box; width: var(--size); height: var(--size); border: 3px solid ${colors.surface};
  border-radius: 50%; background: var(--color); box-shadow: 0 0 8px var(--color); }
.buttons { position: absolute; right: ${space.l}px; bottom: ${space.xl}px; display: grid; gap: ${space.s}px; }
.buttons button { width: ${TOUCH}px; height: ${TOUCH}px; border-radius: 50%; background: ${colors.surface};
  color: ${colors.text}; font-size: 20px; box-shadow: ${shadow.float.boxShadow}; }
.buttons [title='切换卫星图'] { font-size: 0; }
.buttons [title='切换卫星图']::before { content: ''; display: block; height: 100%; background: currentColor;
  -webkit-mask: url("data:image/svg+xml,${SATELLITE}"); }
.buttons .on { background: ${hues.primary.strong}; color: ${colors.onStrong}; }`;

/** In pixels. */
export interface NameTagLook {
  height: number;
  minWidth: number;
  maxWidth: number;
  /** At the left and at the right. */
  padding: number;
  fontSize: number;
  fontWeight: number;
  rim: number;
  /** Of the rim's white, from 0 to 1. */
  rimOpacity: number;
  /** Height of the triangle below. */
  pointer: number;
}

/** For the `style` of a page with name tags. */
export const nameTagStyle = (look: NameTagLook): string => `
.tag { position: relative; display: flex; align-items: center; justify-content: center; box-sizing: border-box;
  height: ${look.height}px; min-width: ${look.minWidth}px; max-width: ${look.maxWidth}px; padding: 0 ${look.padding}px;
  border: ${look.rim}px solid rgba(255, 255, 255, ${look.rimOpacity}); border-radius: ${look.height / 2}px;
  background: var(--color); color: ${colors.onStrong}; font-size: ${look.fontSize}px; font-weight: ${look.fontWeight};
  letter-spacing: -0.4px; white-space: nowrap; }
.tag::after { content: ''; position: absolute; top: calc(100% + ${look.rim - 1}px); left: calc(50% - ${look.pointer}px);
  border: ${look.pointer}px solid transparent; border-top-color: var(--color); border-bottom: 0; }
.tag.selected { border-color: ${colors.surface}; }
.tag.selected::before { content: ''; position: absolute; top: -7px; right: -5px; width: 8px; height: 8px;
  border: 2px solid ${colors.surface}; border-radius: 50%; background: ${hues.warning.bright}; }`;
