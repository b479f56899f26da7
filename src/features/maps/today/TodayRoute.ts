import { positionOf } from '@/core/location/positionOf';
import { newestLoad, withTimeout } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { getUserLocation, refreshLocation, type UserLocation } from '@/core/location/location';
import { plainText } from '@/records/base/fields';
import { customerIdsOfRows, readCustomerList } from '@/records/customers';
import { readLeadList } from '@/records/leads';
import { showAlert } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

import type { MapPosition } from '../geocoding';
import { openAmapMultiNavigation, openAmapNavigation } from '../mapLinks';
import { type PageMessage, type SendToPage } from '../page/bridge';
import { tellReadFailure } from '../readFailure';
import { userPositionIn } from '../userPosition';
import { isLocated, type RouteStop, sortByNearestNeighbor, stopsOf } from './stops';

interface Plan {
  stops: readonly RouteStop[];
  isLoading: boolean;
  /** Not all of the stops could be read. */
  hasFailed: boolean;
  position: MapPosition | null;
  /** Stops that can be added; null while the dialog is closed. */
  candidates: readonly RouteStop[] | null;
}

const FIRST_FIX_MS = 5_000;
/** The spinner stops after this time. Stops that arrive later are still shown. */
const LOAD_TIMEOUT_MS = 10_000;

/** Reads the wanted stops. A failure to read leads doesn't matter if all stops are found without them. */
async function readStops(isWanted: (id: string) => boolean, options?: { waits: boolean }) {
  const [customers, leads] = await Promise.all([
    readCustomerList(undefined, options),
    readLeadList({}, options).catch(() => ({ leads: [], isWhole: false })),
  ]);
  return {
    stops: stopsOf(customers.customers, leads.leads, isWanted),
    isWhole: customers.isWhole && leads.isWhole,
  };
}

/** State of the day's route, with the stops in driving order. It isn't stored. */
export class TodayRoute extends Watched<Plan> {
  private readonly loads = newestLoad();
  private send: SendToPage = () => undefined;
  /** Stops added by the user, which are kept when the others are reloaded. */
  private added: readonly RouteStop[] = [];

  constructor() {
    super({ stops: [], isLoading: true, hasFailed: false, position: null, candidates: null });
  }

  /** Loads the stops. `customerIds` are separated by commas. */
  async load(customerIds: string): Promise<void> {
    const isNewest = this.loads.start();
    const chosen = customerIds.split(',').filter(Boolean);
    this.change({ isLoading: chosen.length > 0 });
    if (chosen.length === 0) return;
    const ids = new Set(await customerIdsOfRows(chosen));
    const timer = setTimeout(() => {
      console.warn('加载客户数据超时');
      if (isNewest()) this.change({ isLoading: false, hasFailed: true });
    }, LOAD_TIMEOUT_MS);
    const show = (found: RouteStop[]) => {
      const { position } = this.current();
      const stops = [...found, ...this.added.filter(({ id }) => !found.some((stop) => stop.id === id))];
      if (isNewest()) this.change({ stops: position ? sortByNearestNeighbor(stops, position) : stops });
    };
    const isRead = await this.read((id) => ids.has(id), '加载路线数据失败:', show, ids.size);
    clearTimeout(timer);
    if (isNewest()) this.change({ isLoading: false, hasFailed: !isRead });
  }

  /**
   * Shows cached stops, and waits for the backend only if some of the `wantedCount` stops are missing. Never
   * fails; returns whether everything was read.
   */
  private async read(
    isWanted: (id: string) => boolean,
    failure: string,
    show: (stops: RouteStop[]) => void,
    wantedCount = Infinity,
  ): Promise<boolean> {
    try {
      const known = await readStops(isWanted);
      if (known.stops.length > 0) show(known.stops);
      if (known.isWhole || known.stops.length >= wantedCount) return true;
      const { stops, isWhole } = await readStops(isWanted, { waits: true });
      show(stops);
      if (isWhole) return true;
    } catch (error) {
      console.error(failure, error);
    }
    tellReadFailure();
    return false;
  }

  /** Locates the user when the screen opens, but doesn't wait long. */
  async locateOnce(): Promise<void> {
    this.moveTo(await withTimeout(getUserLocation(true), FIRST_FIX_MS, 'no fix').catch(() => null));
  }

  async locateAgain(): Promise<void> {
    if (this.moveTo(await refreshLocation())) return;
    showToast({ kind: 'error', title: '定位失败', text: '请检查网络或稍后重试' });
  }

  /** Returns false if the user's position is unknown. */
  private moveTo(spot: UserLocation | null): boolean {
    const position = spot && userPositionIn(spot);
    if (!position) return false;
    this.change({ position, stops: sortByNearestNeighbor(this.current().stops, position) });
    this.send({ type: 'updateUserLocation', location: position });
    return true;
  }

  async offerCandidates(): Promise<void> {
    const taken = new Set(this.current().stops.map(({ id }) => id));
    let isFirst = true;
    await this.read(
      (id) => !taken.has(id),
      '加载客户列表失败:',
      (others) => {
        // The backend may deliver more candidates later. If the dialog was closed by then, it stays closed.
        if (isFirst || this.current().candidates)
          this.change({ candidates: others.filter(({ lat, lng }) => lat || lng) });
        isFirst = false;
      },
    );
  }

  /** Closes the dialog and adds the chosen stops at the end, until the stops are sorted again. */
  add(chosen: readonly string[]): void {
    const { stops, candidates } = this.current();
    const added = (candidates ?? []).filter(({ id }) => chosen.includes(id));
    this.added = [...this.added, ...added];
    this.change({ stops: [...stops, ...added], candidates: null });
  }

  async handleNavigateAll(): Promise<void> {
    const { stops, position } = this.current();
    const [first, ...others] = stops.filter(isLocated);
    if (!first) showAlert('提示', '没有可导航的站点');
    else if (others.length === 0) await openAmapNavigation(first);
    else if (position) await openAmapMultiNavigation({ ...position, name: '我的位置' }, [first, ...others]);
    else await openAmapMultiNavigation(first, others);
  }

  attach(send: SendToPage): void {
    this.send = send;
  }

  centreOn({ id }: RouteStop): void {
    this.send({ type: 'centerOnMarker', customerId: id });
  }

  handleMessage({ type, lat, lng, name }: PageMessage): void {
    if (type === 'navigate') void openAmapNavigation({ ...positionOf(lat, lng), name: plainText(name) });
  }
}
