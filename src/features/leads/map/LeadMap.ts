import { newestLoad } from '@/core/lib/async';
import { memoizeLast } from '@/core/lib/memoizeLast';
import { Watched } from '@/core/lib/Watched';
import { getUserLocation, type UserLocation } from '@/core/location/location';
import { makePhoneCall } from '@/core/navigation/phoneCall';
import {
  EVERYTHING,
  handleNavigateMessage,
  locateUser,
  type MapPosition,
  openAmapMarker,
  openAmapSearch,
  type PageMessage,
  reverseGeocodeDetailed,
  type SendToPage,
  userPositionIn,
} from '@/features/maps';
import { plainText } from '@/records/base/fields';
import { clearNetLeadsCache } from '@/records/base/answers/networkListCache';
import { readLeadList } from '@/records/leads';
import { getMapStatusColor } from '@/records/vocabulary/statusColors';
import { LEAD_CUSTOMER_STATUSES } from '@/records/vocabulary/vocabularies';
import type { MapLegendRow } from '@/ui/controls/mapControls';

import {
  activeCount,
  type Conditions,
  filterLeads,
  FIRST_CONDITIONS,
  NO_CONDITIONS,
} from './filters/conditions';
import { leadsInScope, ViewScope } from './filters/ViewScope';
import { geocodeLeads, type Positions } from './geocoding/geocodingRun';
import { type MapLead, positionOfLead, toMapLead } from './mapLead';
import { haveSameSignature, type LeadMarker, markersOf } from './page/markers';

/** Loaded data and the user's choices. */
interface Given {
  leads: readonly MapLead[];
  isLoading: boolean;
  /** False when the backend hasn't answered: the leads are then cached ones. */
  isWhole: boolean;
  location: MapPosition | null;
  conditions: Conditions;
  /** ID of the lead whose sheet is open. */
  selectedId: string | null;
}

/** Values derived from `Given`. */
interface Shown {
  /** Markers of the matching leads, including those without a position. */
  markers: readonly LeadMarker[];
  statusCounts: readonly Required<MapLegendRow>[];
  filterCount: number;
  selected: MapLead | undefined;
}

/** Centre of the web map if neither the user nor the first lead has a position. */
const KASHGAR: MapPosition = { lat: 39.467643, lng: 75.993779 };
const SHORTEST_REGION = 2;

const statusCountsOf = (leads: readonly MapLead[]) =>
  LEAD_CUSTOMER_STATUSES.map((status) => ({
    key: status,
    label: status,
    color: getMapStatusColor(status),
    count: leads.filter(({ customer_status }) => customer_status === status).length,
  }));

/** State of the lead map. Loads and filters the leads, and exchanges messages with the map page. */
export class LeadMap extends Watched<Given & Shown> {
  readonly scope = new ViewScope();
  private readonly loads = newestLoad();
  private send: SendToPage = () => undefined;
  /** Whether the region filter has been set, by the user or from the user's position. */
  private isRegionSet = false;
  private isClosed = false;

  private readonly derive = {
    inScope: memoizeLast(leadsInScope),
    passing: memoizeLast(filterLeads),
    markers: memoizeLast(markersOf),
    statusCounts: memoizeLast(statusCountsOf),
  };

  constructor() {
    super({
      leads: [],
      isLoading: true,
      isWhole: false,
      location: null,
      conditions: FIRST_CONDITIONS,
      selectedId: null,
      markers: [],
      statusCounts: [],
      filterCount: 0,
      selected: undefined,
    });
    this.scope.subscribe(() => this.update({}));
    this.update({});
  }

  private update(changes: Partial<Given>): void {
    const { derive } = this;
    const before = this.current();
    const { leads, location, conditions, selectedId } = { ...before, ...changes };
    const { selection, viewer, memberGroups } = this.scope.current();
    const passing = derive.passing(
      derive.inScope(leads, selection, viewer, memberGroups),
      conditions,
      location,
    );
    const markers = derive.markers(passing, location);
    this.change({
      ...changes,
      markers,
      statusCounts: derive.statusCounts(passing),
      filterCount: activeCount(conditions, location) + (selection.scope === 'all' ? 0 : 1),
      selected: selectedId === null ? undefined : leads.find(({ id }) => id === selectedId),
    });
    if (location !== before.location) this.showUser();
    if (!haveSameSignature(markers, before.markers)) this.send({ type: 'updateMarkers', customers: markers });
  }

  async start(): Promise<void> {
    this.isClosed = false;
    await Promise.all([this.scope.load(), this.loadLeads(this.loads.start()), this.locate()]);
  }

  /** Stops updating the map. Geocoding continues, but its results are no longer shown. */
  close(): void {
    this.isClosed = true;
    this.loads.stop();
  }

  async refresh(): Promise<void> {
    const isNewest = this.loads.start();
    this.update({ isLoading: true });
    await this.locate();
    clearNetLeadsCache();
    await this.loadLeads(isNewest);
  }

  /** Reloads the leads without hiding those that are shown. */
  readonly renew = (): Promise<void> => this.loadLeads(this.loads.start());

  private async loadLeads(isNewest: () => boolean): Promise<void> {
    try {
      const answer = await readLeadList({ map: '1' });
      if (!isNewest()) return;
      const leads = answer.leads.map(toMapLead);
      this.update({ leads, isWhole: answer.isWhole, isLoading: false });
      void geocodeLeads(leads, (found) => this.place(found));
    } catch (error) {
      console.error('加载外呼客户失败:', error);
      if (!isNewest()) return;
      this.update({ isWhole: false, isLoading: false });
    }
  }

  private place(found: Positions): void {
    const { leads } = this.current();
    if (this.isClosed || !leads.some(({ id }) => found.has(id))) return;
    this.update({
      leads: leads.map((lead) => {
        const position = found.get(lead.id);
        return position ? { ...lead, latitude: position.lat, longitude: position.lng } : lead;
      }),
    });
  }

  private async locate(): Promise<void> {
    await getUserLocation(true, this.handleLocation);
  }

  /** Shows the user's position, even if it arrives late. */
  private readonly handleLocation = (spot: UserLocation): void => {
    const [before, location] = [this.current().location, userPositionIn(spot)];
    if (this.isClosed || !location || (location.lat === before?.lat && location.lng === before.lng)) return;
    this.update({ location });
    if (!this.isRegionSet) void this.takeRegionAt(location);
  };

  private async takeRegionAt({ lat, lng }: MapPosition): Promise<void> {
    const region = (await reverseGeocodeDetailed(lat, lng)).region.trim();
    if (!this.isRegionSet && region.length >= SHORTEST_REGION) this.applyConditions({ region });
  }

  applyConditions(changes: Partial<Conditions>): void {
    if ('region' in changes) this.isRegionSet = true;
    this.update({ conditions: { ...this.current().conditions, ...changes } });
  }

  resetFilters(): void {
    this.applyConditions(NO_CONDITIONS);
    this.scope.choose(EVERYTHING);
  }

  /** Connects a new map page and sends it the markers and the user's position. */
  attach(send: SendToPage): void {
    this.send = send;
    send({ type: 'updateMarkers', customers: this.current().markers });
    this.showUser();
  }

  private showUser(): void {
    const { location } = this.current();
    if (location) this.send({ type: 'updateUserLocation', location });
  }

  /** Shows the user's position, or finds it first. Doesn't move the map. */
  async showOrFindUser(): Promise<void> {
    if (this.current().location) this.showUser();
    else await locateUser(this.handleLocation);
  }

  centreOn(customerId: string): void {
    this.send({ type: 'centerOnMarker', customerId });
  }

  closeSheet(): void {
    this.update({ selectedId: null });
  }

  handleMessage(message: PageMessage, openDetail: (id: string) => void): void {
    const id = plainText(message.customerId);
    const isLoaded = this.current().leads.some((lead) => lead.id === id);
    switch (message.type) {
      case 'markerClick':
        return isLoaded ? this.update({ selectedId: id }) : undefined;
      case 'mapClick':
        return this.closeSheet();
      case 'viewDetail':
        return isLoaded ? openDetail(id) : undefined;
      case 'navigate':
        return void handleNavigateMessage(message);
      case 'search':
        return void openAmapSearch(plainText(message.address));
      case 'call':
        return void makePhoneCall(plainText(message.phone));
    }
  }

  openExternalMap(): Promise<void> {
    const { location, leads } = this.current();
    const place = location ?? (leads[0] && positionOfLead(leads[0])) ?? KASHGAR;
    return openAmapMarker({ ...place, name: '外呼客户地图' });
  }
}
