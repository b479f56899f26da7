import type { MapPosition } from '../geocoding';
import type { PageMessage } from './bridge';

/** Anything that may have a place. */
type MaybePlace = { lat?: unknown; lng?: unknown } | null | undefined;

export type PageKit = ReturnType<typeof makeKit>;

/** Returns the functions that the script of every map page can use. */
export default function makeKit(messageAddress: string, lineColor: string) {
  const inFrame = window.parent !== window;

  /** Sends a message to the app. */
  function send(message: PageMessage): void {
    const text = JSON.stringify(message);
    if (window.ReactNativeWebView) window.ReactNativeWebView.postMessage(text);
    else if (inFrame) window.parent.postMessage(text, '*');
    else window.location.href = messageAddress + encodeURIComponent(text);
  }

  /** Registers handlers for messages from the app, by message type. */
  function onAppMessages(handlers: Record<string, (message: never) => void>): void {
    const hear = (event: Event) => {
      const { source, data } = event as MessageEvent<unknown>;
      // In the phone's web view, the event has no source.
      if (inFrame ? source !== window.parent : source) return;
      try {
        const message = (typeof data === 'string' ? JSON.parse(data) : data) as PageMessage;
        if (Object.keys(handlers).includes(message.type)) handlers[message.type]!(message as never);
      } catch (error) {
        console.warn('Message parse error:', error);
      }
    };
    window.addEventListener('message', hear);
    document.addEventListener('message', hear);
  }

  const escapeHtml = (text: unknown) =>
    String(text).replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

  const isDegrees = (value: unknown) => isFinite(Number(value)) && Number(value) !== 0;
  const hasPosition = <Thing extends MaybePlace>(thing: Thing): thing is Thing & MapPosition =>
    isDegrees(thing?.lat) && isDegrees(thing?.lng);
  const pointOf = ({ lat, lng }: MapPosition): [number, number] => [Number(lng), Number(lat)];

  const TAG_CHARACTERS = 6;

  /** Returns the HTML of a marker. Its size is defined by the page's `nameTagStyle`. */
  function nameTag(name: string, color: string, isSelected = false): string {
    const characters = Array.from(String(name || '未命名'));
    const label =
      characters.slice(0, TAG_CHARACTERS).join('') + (characters.length > TAG_CHARACTERS ? '...' : '');
    const look = `class="tag${isSelected ? ' selected' : ''}" style="--color:${escapeHtml(color)}"`;
    return `<div ${look}>${escapeHtml(label)}</div>`;
  }

  /** Returns a function that shows the user at a position, or removes the dot if there is none. */
  function userDot(map: AMap.Map, size: number, color: string) {
    let dot: AMap.Marker | null = null;
    return (position: MaybePlace) => {
      dot?.setMap(null);
      dot = null;
      if (!hasPosition(position)) return;
      dot = new AMap.Marker({
        position: pointOf(position),
        content: `<div class="user" style="--color:${color};--size:${size}px"></div>`,
        offset: new AMap.Pixel(-size / 2, -size / 2),
        zIndex: 999,
      });
      dot.setMap(map);
    };
  }

  const MARKER_CHUNK = 120;

  /** Returns a function that draws a list in slices. Each call stops the previous one. */
  function slicedDrawing() {
    let timer: ReturnType<typeof setTimeout>;
    return <Item>(items: readonly Item[], drawOne: (item: Item) => void) => {
      const drawFrom = (start: number) => {
        const end = start + MARKER_CHUNK;
        if (end < items.length) timer = setTimeout(() => drawFrom(end), 0);
        items.slice(start, end).forEach((item) => drawOne(item));
      };
      clearTimeout(timer);
      drawFrom(0);
    };
  }

  const ONE_PLACE_ZOOM = 17;

  /** Moves the view to contain all places, even those that aren't drawn yet. */
  function fitView(map: AMap.Map, places: readonly MaybePlace[], padding: number): void {
    const points = places.filter(hasPosition).map(pointOf);
    if (points.length === 0) return;
    const corner = (farther: (one: number, other: number) => number) =>
      points.reduce((one, other) => [farther(one[0], other[0]), farther(one[1], other[1])]);
    const [southWest, northEast] = [corner(Math.min), corner(Math.max)];
    if (String(southWest) === String(northEast)) return map.setZoomAndCenter(ONE_PLACE_ZOOM, southWest);
    const bounds = new AMap.Bounds(new AMap.LngLat(...southWest), new AMap.LngLat(...northEast));
    map.setBounds(bounds, false, [padding, padding, padding, padding]);
  }

  /** Returns a line with arrows. */
  const routeLine = (places: readonly MapPosition[], strokeWeight: number, lineCap?: 'round') =>
    new AMap.Polyline({
      path: places.map(pointOf),
      strokeColor: lineColor,
      strokeWeight,
      strokeOpacity: 0.8,
      lineJoin: 'round',
      lineCap,
      showDir: true,
    });

  type PageButton = [label: string, title: string, onTap: (button: HTMLButtonElement) => void];

  /** Adds a column of buttons at the lower right. */
  function addButtons(buttons: readonly PageButton[]): void {
    const column = document.body.appendChild(document.createElement('div'));
    column.className = 'buttons';
    for (const [label, title, onTap] of buttons) {
      const button = column.appendChild(document.createElement('button'));
      button.textContent = label;
      button.title = title;
      button.onclick = () => {
        try {
          onTap(button);
        } catch {
          // The map stays as it is.
        }
      };
    }
  }

  function zoomButtons(map: AMap.Map): PageButton[] {
    const doZoomIn = () => map.zoomIn();
    const doZoomOut = () => map.zoomOut();
    return [
      ['＋', '放大', doZoomIn],
      ['－', '缩小', doZoomOut],
    ];
  }

  function satelliteButton(map: AMap.Map): PageButton {
    let layer: AMap.TileLayer | null = null;
    let isShown = false;
    const toggleLayer = (button: HTMLButtonElement) => {
      layer = layer ?? new AMap.TileLayer.Satellite();
      if (isShown) map.remove(layer);
      else map.add(layer);
      isShown = !isShown;
      button.className = isShown ? 'on' : '';
    };
    return ['🛰', '切换卫星图', toggleLayer];
  }

  return {
    send,
    onAppMessages,
    escapeHtml,
    hasPosition,
    pointOf,
    nameTag,
    userDot,
    slicedDrawing,
    fitView,
    routeLine,
    addButtons,
    zoomButtons,
    satelliteButton,
  };
}
