import { newestLoad, withTimeout } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { getUserLocation, type UserLocation } from '@/core/location/location';
import { plainText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import type { Customer } from '@/records/base/types';
import { readCustomerList } from '@/records/customers';
import { readLeadList } from '@/records/leads';
import { showAlert } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

import { positionOf } from '../distances';
import type { MapPosition } from '../geocoding';
import { openAmapMultiNavigation, openAmapNavigation } from '../mapLinks';
import { type PageMessage, type SendToPage } from '../page/bridge';
import { tellReadFailure } from '../readFailure';
import { userPositionIn } from '../userPosition';
import { isLocated, type RouteStop, sortByNearestNeighbor, stopsOf } from './stops';

interface Plan {
  stops: readonly RouteStop[];
  isLoading: boolean;
  position: MapPosition | null;
  /** What can be added, while the dialog is open. */
  candidates: readonly RouteStop[] | null;
}

const FIRST_FIX_MS = 5_000;
/** The spinner ends after this; the stops still show when they come. */
const PATIENCE_MS = 10_000;

/** One day's visits in the order of the way. Nothing of it is stored. */
export class TodayRoute extends Watched<Plan> {
  private readonly loads = newestLoad();
  private customers: readonly Customer[] = [];
  private leads: readonly Lead[] = [];
  private send: SendToPage = () => undefined;

  constructor() {
    super({ stops: [], isLoading: true, position: null, candidates: null });
  }

  /** `customerIds`: joined by commas. */
  async load(customerIds: string): Promise<void> {
    const isNewest = this.loads.start();
    const ids = new Set(customerIds.split(',').filter(Boolean));
    this.change({ isLoading: ids.size > 0 });
    if (ids.size === 0) return;
    const patience = setTimeout(() => {
      console.warn('加载客户数据超时');
      if (isNewest()) this.change({ isLoading: false });
    }, PATIENCE_MS);
    const stops = await this.read((id) => ids.has(id), '加载路线数据失败:', ids.size);
    clearTimeout(patience);
    if (!isNewest()) return;
    const { position } = this.current();
    if (stops) this.change({ stops: position ? sortByNearestNeighbor(stops, position) : stops });
    this.change({ isLoading: false });
  }

  /** Leads that cannot be read are no loss when all of `wantedCount` stops were found without them. */
  private async read(
    isWanted: (id: string) => boolean,
    failure: string,
    wantedCount = Infinity,
  ): Promise<RouteStop[] | null> {
    try {
      const [customerList, leadList] = await Promise.all([
        readCustomerList(undefined, this.customers),
        readLeadList({}, this.leads),
      ]);
      this.customers = customerList.customers;
      this.leads = leadList.leads;
      const stops = stopsOf(this.customers, this.leads, isWanted);
      if (!customerList.isWhole || (!leadList.isWhole && stops.length < wantedCount)) tellReadFailure();
      return stops;
    } catch (error) {
      console.error(failure, error);
      tellReadFailure();
      return null;
    }
  }

  /** At the opening, which does not wait long. */
  async locateOnce(): Promise<void> {
    this.moveTo(await withTimeout(getUserLocation(true), FIRST_FIX_MS, 'no fix').catch(() => null));
  }

  async locateAgain(): Promise<void> {
    if (this.moveTo(await getUserLocation(true))) return;
    showToast({ kind: 'error', title: '定位失败', text: '请检查网络或稍后重试' });
  }

  /** Answers whether it was a position of the user. */
  private moveTo(spot: UserLocation | null): boolean {
    const position = spot && userPositionIn(spot);
    if (!position) return false;
    this.change({ position, stops: sortByNearestNeighbor(this.current().stops, position) });
    this.send({ type: 'updateUserLocation', location: position });
    return true;
  }

  async offerCandidates(): Promise<void> {
    const taken = new Set(this.current().stops.map(({ id }) => id));
    const others = await this.read((id) => !taken.has(id), '加载客户列表失败:');
    if (others) this.change({ candidates: others.filter(({ lat, lng }) => lat || lng) });
  }

  /** Closes the dialog. Those chosen go to the end, until the next ordering. */
  add(chosen: readonly string[]): void {
    const { stops, candidates } = this.current();
    const added = (candidates ?? []).filter(({ id }) => chosen.includes(id));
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

  hear({ type, lat, lng, name }: PageMessage): void {
    if (type === 'navigate') void openAmapNavigation({ ...positionOf(lat, lng), name: plainText(name) });
  }
}
