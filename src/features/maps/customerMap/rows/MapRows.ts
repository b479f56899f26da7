import { apiFetch } from '@/core/backend/apiClient';
import { getServerMapPerm, type MapPerm } from '@/core/backend/serverSettings';
import { Watched } from '@/core/lib/Watched';
import { getAppModeOr } from '@/core/session/connectionMode';
import { type Fields, lookUp } from '@/records/base/fields';
import { clearNetCustomersCache, netListCacheEpoch } from '@/records/base/answers/networkListCache';
import { sentPatiently } from '@/records/base/requests';
import { isUnsentId, readSavedFilter } from '@/records/customers';
import type { PickOption } from '@/records/people/button/choices';
import { readMemberMaps } from '@/records/people/memberMaps';

import { tellReadFailure } from '../../readFailure';
import {
  loadGroupNames,
  loadMapGroups,
  loadMemberGroups,
  loadTeams,
  type MemberGroups,
} from '../../scope/directory';
import { allowedMapScopesFor, isWithinCap } from '../../scope/levels';
import { EVERYTHING, type ScopeSelection, storedScopeSelection } from '../../scope/selection';
import { type MapViewer, NO_VIEWER, readMapViewer } from '../../scope/viewer';
import { gatherRows, readListed } from './gathering';
import { capTest, listFilterTest, scopeTest } from './narrowing';
import { _keepNoAddrRow, collectNoAddr, type NoAddrRow } from './noAddress';
import { groupOf, idOf, type MapCustomer, ownerOf, pickAddress } from './pickers';
import { ownPosition, Placing } from './Placing';

/** The scope that this map is narrowed to; it is kept for the next opening. */
export type CustomerMapFilter = ScopeSelection;

export interface MapData {
  isOffline: boolean;
  viewer: MapViewer;
  /** The backend's cap on this map. */
  cap: string;
  selection: CustomerMapFilter;
  teams: readonly PickOption[];
  groups: readonly PickOption[];
  groupNames: Readonly<Record<string, string>>;
  memberGroupRef: MemberGroups;
  mapCustomers: readonly MapCustomer[];
  noAddrRows: readonly NoAddrRow[];
  isLoading: boolean;
  /** False while the backend has not answered: then they are as it has answered before. */
  isWhole: boolean;
  /** Addresses are still being looked up, and more customers will come. */
  isPlacing: boolean;
  /** The map platform doesn't answer, or refuses: there are more customers than can be shown. */
  isCutOff: boolean;
}

/** A return to the map loads nothing for so long, unless something was written. */
const MAP_REFETCH_INTERVAL_MS = 60_000;
const BACKFILL = { limit: 200, apartMs: 45_000, reloadAfterMs: 12_000 };

const storedSelection = storedScopeSelection('customer_map_filter');

/** The backend can find it: it has an address there. */
const lacksPosition = (row: Fields) =>
  pickAddress(row) !== '' && !isUnsentId(idOf(row)) && ownPosition(row) === null;

/** The groups of owners that only their customers tell; the very same table when they tell nothing new. */
function withLearnedGroups(members: MemberGroups, rows: readonly MapCustomer[]): MemberGroups {
  const learned = new Map<string, string>();
  for (const row of rows) {
    const [owner, group] = [ownerOf(row), groupOf(row)];
    if (owner && group && !lookUp(members, owner) && !learned.has(owner)) learned.set(owner, group);
  }
  return learned.size > 0 ? { ...members, ...Object.fromEntries(learned) } : members;
}

/** The customers of one opening of the map, within its scope, and when they are loaded again. */
export class MapRows extends Watched<MapData> {
  private filterReady = false;
  private hasFocus = false;
  private isRunning = false;
  /** Null while the next check has to load. */
  private lastLoad: { at: number; epoch: number } | null = null;
  /** A customer was saved while a load ran, which may have read the list before: another load follows. */
  private isCheckOwed = false;
  private isBackfilled = false;
  private backfillAt = 0;
  private placing: Placing | null = null;
  private isClosed = false;

  constructor() {
    super({
      isOffline: false,
      viewer: NO_VIEWER,
      cap: 'all',
      selection: EVERYTHING,
      teams: [],
      groups: [],
      groupNames: {},
      memberGroupRef: {},
      mapCustomers: [],
      noAddrRows: [],
      isLoading: true,
      isWhole: true,
      isPlacing: false,
      isCutOff: false,
    });
  }

  /** Once, at the opening. The first load begins as soon as the scope is known. */
  async loadMapContext(): Promise<void> {
    this.isClosed = false;
    const [mode, stored, viewer] = await Promise.all([
      getAppModeOr('network'),
      storedSelection.read(),
      readMapViewer(),
    ]);
    const isOffline = mode === 'offline';
    // Asked side by side with the cap, which may take as long.
    if (!isOffline) void readListed(isOffline).catch(() => undefined);
    this.change({ isOffline, viewer, selection: stored ?? EVERYTHING });
    await this.keepTo(await getServerMapPerm());
    this.filterReady = true;
    void this.check();
    if (isOffline) return;
    void getServerMapPerm({ waits: true }).then((late) => this.keepTo(late));
    // A list that cannot be had stays empty, and its place in the filter sheet says so.
    await this.loadDirectory().catch(() => undefined);
  }

  /** On a slow line the cap is told after the first load: then the rows that it forbids go. */
  private async keepTo({ customer: cap }: MapPerm): Promise<void> {
    const { viewer, cap: before } = this.current();
    let { selection } = this.current();
    if (!isWithinCap(selection.scope, cap)) {
      selection = { ...selection, scope: cap === 'team' ? 'team' : 'group' };
      await storedSelection.write(selection);
    }
    const allowed = allowedMapScopesFor(viewer, cap);
    if ((viewer.id || viewer.role) && !allowed.some((scope) => scope === selection.scope)) {
      selection = { ...selection, scope: allowed.at(-1)! };
    }
    this.change({ cap, selection });
    if (this.filterReady && cap !== before) await this.renew();
  }

  private async loadDirectory(): Promise<void> {
    const kept = await readMemberMaps();
    this.change({ memberGroupRef: { ...kept.groups, ...this.current().memberGroupRef } });
    const [teams = [], groups = []] = await Promise.all([loadTeams(), loadMapGroups('1')]);
    this.change({ teams, groups });
    const groupNames = await loadGroupNames().catch(() => undefined);
    if (groupNames) this.change({ groupNames });
    const memberGroupRef = await loadMemberGroups();
    if (memberGroupRef) this.change({ memberGroupRef });
  }

  /** The next opening looks up what is left. */
  close(): void {
    this.isClosed = true;
    this.lastLoad = null;
    this.placing?.stop();
  }

  setFocus(hasFocus: boolean): void {
    this.hasFocus = hasFocus;
    void this.check();
  }

  chooseScope(selection: CustomerMapFilter): void {
    this.change({ selection });
    void storedSelection.write(selection);
    // Before the edition and the cap are known, the first load is still to come.
    if (this.filterReady) void this.loadMapCustomers();
  }

  private async check(): Promise<void> {
    if (!this.filterReady || !this.hasFocus) return;
    this.isCheckOwed = this.isRunning;
    const { lastLoad } = this;
    const isFresh =
      lastLoad?.epoch === netListCacheEpoch() && Date.now() - lastLoad.at < MAP_REFETCH_INTERVAL_MS;
    if (!isFresh || this.isBackfilled) await this.loadMapCustomers();
  }

  /** Does nothing while a load runs: that one takes the scope as it is at its end. */
  async loadMapCustomers(): Promise<void> {
    if (this.isRunning) return;
    this.isRunning = true;
    // The list is held for some seconds: it would still lack the positions that the backend has found.
    if (this.isBackfilled) clearNetCustomersCache();
    this.isBackfilled = false;
    this.lastLoad = { at: Date.now(), epoch: netListCacheEpoch() };
    this.change({ isLoading: true });
    await this.load().catch((error: unknown) => {
      console.error('Fetch customers error:', error);
      this.lastLoad = null;
      this.change({ isWhole: false });
      tellReadFailure();
    });
    this.isRunning = false;
    this.change({ isLoading: false });
    if (this.isCheckOwed) await this.check();
  }

  /** What is shown may be old. */
  readonly renew = async (): Promise<void> => {
    this.lastLoad = null;
    await this.check();
  };

  private async load(): Promise<void> {
    const { isOffline, viewer } = this.current();
    const { customers: listed, isWhole } = await readListed(isOffline);
    this.change({ isWhole });
    if (!isWhole) this.lastLoad = null;
    const { customers, older } = await gatherRows(listed, isOffline, viewer);
    const rows = [...customers, ...older];
    this.placing?.stop();
    const placing = (this.placing = await Placing.begin(isOffline));
    const isWithin = await this.readNarrowing();
    const placed = () => placing.placed(rows).filter(isWithin);

    const [mapCustomers, { memberGroupRef }] = [placed(), this.current()];
    this.change({
      mapCustomers,
      noAddrRows: collectNoAddr(customers, isOffline).filter((row) =>
        _keepNoAddrRow(row, viewer, memberGroupRef),
      ),
      memberGroupRef: withLearnedGroups(memberGroupRef, mapCustomers),
    });
    if (!isOffline) {
      if (customers.some(lacksPosition)) void this.askForBackfill();
    } else if (!this.isClosed) {
      this.change({ isPlacing: true, isCutOff: false });
      void placing
        .lookUp(rows, () => this.change({ mapCustomers: placed() }))
        .then((isDone) => this.placing === placing && this.change({ isPlacing: false, isCutOff: !isDone }));
    }
  }

  /** The filter of the customer list, and in the network edition the scope and the cap, as they are now. */
  private async readNarrowing(): Promise<(row: Fields) => boolean> {
    const tests = [listFilterTest(await readSavedFilter())];
    const { isOffline, selection, viewer, memberGroupRef, cap } = this.current();
    if (!isOffline)
      tests.push(scopeTest(selection, viewer, memberGroupRef), capTest(cap, viewer, memberGroupRef));
    return (row) => tests.every((test) => test(row));
  }

  /** The backend finds the positions that are missing; they are loaded a little later. */
  private async askForBackfill(): Promise<void> {
    if (Date.now() - this.backfillAt <= BACKFILL.apartMs) return;
    this.backfillAt = Date.now();
    await apiFetch('/api/v1/map/geocode-backfill', sentPatiently('POST', { limit: BACKFILL.limit })).catch(
      () => undefined,
    );
    setTimeout(() => {
      this.isBackfilled = true;
      void this.check();
    }, BACKFILL.reloadAfterMs);
  }
}
