import { newestLoad, withTimeout } from '@/core/lib/async';
import { memoizeLast } from '@/core/lib/memoizeLast';
import { Watched } from '@/core/lib/Watched';
import { calculateDistance } from '@/core/location/distance';
import { getPresentLocation, getUserLocation, type UserLocation } from '@/core/location/location';
import { makePhoneCall } from '@/core/navigation/phoneCall';
import type { LastFollowupSnapshot } from '@/records/activity/followupSnapshot';
import { buildLastFollowupSnapshot } from '@/records/activity/lastFollowup';
import { lookUp, plainText } from '@/records/base/fields';
import type { MapLegendProps } from '@/ui/controls/mapControls';
import { showAlert } from '@/ui/dialogs';

import type { MapPosition } from '../geocoding';
import { type PageMessage } from '../page/bridge';
import { handleNavigateMessage } from '../page/navigating';
import type { MemberGroups } from '../scope/directory';
import { locateUser, userPositionIn } from '../userPosition';
import { writeBackStatus } from './card/lastStatus';
import { type ColorBy, coloursOf, legendOf, themeOf } from './drawing/colouring';
import { type MapMarker, transformCustomerForMap } from './drawing/markers';
import { PageLink } from './drawing/PageLink';
import { byDistance, type Conditions, filterRows, FIRST_CONDITIONS } from './filters/conditions';
import { type CustomerMapFilter, MapRows } from './rows/MapRows';
import { idOf, type MapCustomer } from './rows/pickers';

/** The user's position and choices. */
interface Choices {
  location: MapPosition | null;
  /** The first attempt to locate the user has ended, successfully or not. */
  isLocated: boolean;
  conditions: Conditions;
  colorBy: ColorBy;
  selectedIds: readonly string[];
  /** ID of the customer whose card is open. */
  cardId: string | null;
  snapshot: LastFollowupSnapshot;
}

/** Values derived from `Choices` and from the rows. */
interface Shown {
  /** Markers of all rows, for the search. */
  markers: readonly MapMarker[];
  /** Markers of the rows that match the conditions. */
  plotted: readonly MapMarker[];
  legend: MapLegendProps;
  card: MapCustomer | undefined;
}

const LOCATE_MS = 8_000;
const NEARBY_M = 5_000;
/**
 * If the user's position changes by less than this, the map isn't moved: the user has walked a little, or was
 * located more precisely.
 */
const AROUND_M = 1_000;
/**
 * How many customers the view adapts to while positions are still being found. Later ones don't move the map
 * while the user looks at it.
 */
const FOLLOWED = 20;

const markersOf = (rows: readonly MapCustomer[], members: MemberGroups) =>
  new Map(rows.map((row) => [row, transformCustomerForMap(row, members)]));

/** Adds the selected customers, who stay on the map even if they don't match the conditions. */
function withSelected(
  plotted: readonly MapMarker[],
  all: readonly MapMarker[],
  selectedIds: readonly string[],
) {
  const hidden = new Set(selectedIds);
  for (const { id } of plotted) hidden.delete(id);
  return hidden.size === 0 ? plotted : [...plotted, ...all.filter(({ id }) => hidden.has(id))];
}

/** State of the customer map: filters the loaded rows and handles what the user does. */
export class CustomerMap extends Watched<Choices & Shown> {
  readonly rows = new MapRows();
  readonly page = new PageLink();
  private readonly snapshots = newestLoad();
  private isSnapshotDue = false;
  /** The user has asked for a place: the view stays there until the user changes the filters. */
  private isViewHeld = false;

  private readonly derive = {
    markerOfRow: memoizeLast(markersOf),
    markers: memoizeLast((ofRow: Map<MapCustomer, MapMarker>) => [...ofRow.values()]),
    filtered: memoizeLast(filterRows),
    plotted: memoizeLast((rows: MapCustomer[], ofRow: Map<MapCustomer, MapMarker>) =>
      rows.map((row) => ofRow.get(row)!),
    ),
    drawn: memoizeLast(withSelected),
    colours: memoizeLast(coloursOf),
    theme: memoizeLast(themeOf),
    legend: memoizeLast(legendOf),
  };

  constructor() {
    super({
      location: null,
      isLocated: false,
      conditions: FIRST_CONDITIONS,
      colorBy: 'group',
      selectedIds: [],
      cardId: null,
      snapshot: {},
      markers: [],
      plotted: [],
      legend: { title: '', rows: [] },
      card: undefined,
    });
    this.rows.subscribe(() => {
      const { isOffline, isGeocoding } = this.rows.current();
      const keepsView = this.isViewHeld || (isGeocoding && this.current().plotted.length >= FOLLOWED);
      this.update(isOffline ? { colorBy: 'status' } : {}, keepsView);
      void this.loadSnapshotWhenDue();
    });
    this.update({});
  }

  private update(changes: Partial<Choices>, keepsView = this.isViewHeld): void {
    const { derive } = this;
    const { mapCustomers, memberGroupRef, groups, groupNames } = this.rows.current();
    const { location, conditions, colorBy, selectedIds, cardId } = { ...this.current(), ...changes };
    const markerOfRow = derive.markerOfRow(mapCustomers, memberGroupRef);
    const markers = derive.markers(markerOfRow);
    const plotted = derive.plotted(derive.filtered(mapCustomers, conditions, location), markerOfRow);
    const colours = derive.colours(mapCustomers, groups, groupNames, memberGroupRef);
    const card = cardId === null ? undefined : this.rowWithId(cardId);
    const legend = derive.legend(colorBy, colours, plotted);
    // If the customer disappears from the map, the card closes, and doesn't reopen when the customer is back.
    this.change({ ...changes, markers, plotted, legend, card, cardId: card ? cardId : null });
    const theme = derive.theme(colorBy, colours, memberGroupRef);
    const drawing = { markers: derive.drawn(plotted, markers, selectedIds), selectedIds, location, theme };
    if (changes.conditions) this.page.showSoon(drawing);
    else this.page.show(drawing, keepsView || changes.selectedIds !== undefined);
  }

  private rowWithId(id: string): MapCustomer | undefined {
    return this.rows.current().mapCustomers.find((row) => idOf(row) === id);
  }

  async start(): Promise<void> {
    await Promise.all([this.rows.loadMapContext(), this.locateFirst()]);
  }

  /** Waits for the user's position only for a while, but still uses one that arrives later. */
  private async locateFirst(): Promise<void> {
    await withTimeout(getUserLocation(false, this.handleLocation), LOCATE_MS, 'no fix').catch(() => null);
    this.update({ isLocated: true });
    void getPresentLocation(this.handleLocation);
  }

  private readonly handleLocation = (spot: UserLocation): void => {
    const [before, location] = [this.current().location, userPositionIn(spot)];
    if (!location || (location.lat === before?.lat && location.lng === before.lng)) return;
    const isAround = before !== null && calculateDistance(before, location) < AROUND_M;
    this.update({ location }, this.isViewHeld || isAround);
  };

  close(): void {
    this.rows.close();
  }

  setFocus(hasFocus: boolean): void {
    this.isSnapshotDue = hasFocus;
    this.snapshots.stop();
    this.rows.setFocus(hasFocus);
    void this.loadSnapshotWhenDue();
  }

  /** Reloads the rows and the latest follow-ups. */
  readonly renew = (): Promise<void> => {
    this.isSnapshotDue = true;
    return this.rows.renew();
  };

  /** Runs after the rows are loaded: it reads every visit, and the markers shouldn't wait for that. */
  private async loadSnapshotWhenDue(): Promise<void> {
    if (!this.isSnapshotDue || this.rows.current().isLoading) return;
    this.isSnapshotDue = false;
    const isNewest = this.snapshots.start();
    const snapshot = await buildLastFollowupSnapshot().catch(() => null);
    if (!snapshot || !isNewest()) return;
    this.update({ snapshot });
    await this.catchUpStatus();
  }

  private async catchUpStatus(): Promise<void> {
    const { card, snapshot } = this.current();
    if (card) await writeBackStatus(card, lookUp(snapshot, idOf(card)), this.rows.current());
  }

  applyConditions(changes: Partial<Conditions>): void {
    this.isViewHeld = false;
    this.update({ conditions: { ...this.current().conditions, ...changes } });
  }

  chooseScope(selection: CustomerMapFilter): void {
    this.isViewHeld = false;
    this.rows.chooseScope(selection);
  }

  colourBy(colorBy: ColorBy): void {
    this.update({ colorBy });
  }

  async locate(): Promise<void> {
    const position = await locateUser(this.handleLocation);
    this.isViewHeld = true;
    this.page.send(position ? { type: 'centerOnCoords', ...position, zoom: 15 } : { type: 'centerOnUser' });
  }

  /** Searches all rows, even those that don't match the conditions. */
  handleFindNearby(): void {
    const { location } = this.current();
    if (!location) return showAlert('提示', '无法获取您的位置');
    const nearby = byDistance(this.rows.current().mapCustomers, location, NEARBY_M);
    if (nearby.length === 0) return showAlert('提示', '附近5公里内没有客户');
    this.isViewHeld = true;
    this.update({ selectedIds: nearby.map(idOf) });
    this.page.send({ type: 'showSelection' });
    showAlert('附近客户', `找到 ${nearby.length} 个附近客户（5公里内）`);
  }

  handleClearSelection(): void {
    this.update({ selectedIds: [] });
  }

  /** Shows a search result on the map and opens its card. */
  pick({ id, lat, lng }: MapMarker): void {
    this.isViewHeld = true;
    this.update({ selectedIds: [id] });
    void this.openCard(id);
    this.page.send({ type: 'centerOnCoords', lat, lng, zoom: 16, customerId: id });
    this.page.send({ type: 'centerOnMarker', customerId: id });
  }

  /** Resolves when a newer status has been written, if there is one. */
  async openCard(cardId: string): Promise<void> {
    if (!this.rowWithId(cardId)) return;
    this.update({ cardId });
    await this.catchUpStatus();
  }

  closeCard(): void {
    this.update({ cardId: null });
  }

  handleMessage(message: PageMessage, openDetail: (id: string) => void): void {
    const id = plainText(message.customerId);
    switch (message.type) {
      case 'markerClick':
        return void this.openCard(id);
      case 'mapClick':
        return this.closeCard();
      case 'navigate':
        return void handleNavigateMessage(message);
      case 'viewDetail':
        if (this.current().plotted.some((marker) => marker.id === id)) openDetail(id);
        return;
      case 'call':
        return void makePhoneCall(plainText(message.phone));
    }
  }
}
