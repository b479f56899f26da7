import type { MapPosition } from '../../geocoding';
import type { SendToPage } from '../../page/bridge';
import type { MapTheme } from './colouring';
import { haveSameSignature, type MapMarker } from './markers';

/** What the page is to show. */
interface Drawing {
  markers: readonly MapMarker[];
  selectedIds: readonly string[];
  location: MapPosition | null;
  theme: MapTheme;
}

/** After this, everything is sent again: the map library may not draw what it gets right after starting. */
const SETTLE_MS = 400;
/** Long enough for the screen to be drawn first. */
const SOON_MS = 100;

/** Keeps the page up to date: a new page is told everything, later only what has changed. */
export class PageLink {
  send: SendToPage = () => undefined;
  private shown: Drawing | null = null;
  private waiting?: ReturnType<typeof setTimeout>;

  attach(send: SendToPage): void {
    this.send = send;
    const tellAll = () => this.shown && this.tell(this.shown, null, false);
    tellAll();
    setTimeout(tellAll, SETTLE_MS);
  }

  /** Updates the page. With `keepsView`, the view isn't fitted to new markers. */
  show(drawing: Drawing, keepsView: boolean): void {
    clearTimeout(this.waiting);
    this.tell(drawing, this.shown, keepsView);
    this.shown = drawing;
  }

  /**
   * Updates the page a little later, while the filter sheet covers the map: its chips and count shouldn't wait
   * for thousands of markers.
   */
  showSoon(drawing: Drawing): void {
    clearTimeout(this.waiting);
    this.waiting = setTimeout(() => this.show(drawing, false), SOON_MS);
  }

  private tell(
    { markers, selectedIds, location, theme }: Drawing,
    before: Drawing | null,
    keepsView: boolean,
  ): void {
    if (theme !== before?.theme) this.send({ type: 'updateTheme', theme });
    // Before the markers: the view is fitted to the user as well.
    if (location && location !== before?.location) this.send({ type: 'updateUserLocation', location });
    if (!before || !haveSameSignature(markers, before.markers)) {
      this.send({ type: 'updateMarkers', customers: markers, selectedIds, keepsView });
    } else if (selectedIds !== before.selectedIds) this.send({ type: 'updateSelection', selectedIds });
  }
}
