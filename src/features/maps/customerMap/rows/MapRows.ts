import { apiFetch } from '@/core/backend/apiClient';
import { getServerMapPerm, type MapPerm } from '@/core/backend/serverSettings';
import { Watched } from '@/core/lib/Watched';
import { getAppModeOr } from '@/core/session/connectionMode';
import { type Fields, lookUp } from '@/records/base/fields';
import { clearNetCustomersCache, netListCacheEpoch } from '@/records/base/answers/networkListCache';
import { patientRequestOptions } from '@/records/base/requests';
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
  /** The cap: the widest scope that the backend's settings allow on this map. */
  cap: string;
  selection: CustomerMapFilter;
  teams: readonly PickOption[];
  groups: readonly PickOption[];
  groupNames: Readonly<Record<string, string>>;
  memberGroupRef: MemberGroups;
  mapCustomers: readonly MapCustomer[];
  noAddrRows: readonly NoAddrRow[];
  isLoading: boolean;
  /** False when the backend hasn't answered: the customers are then cached ones. */
  isWhole: boolean;
  /** Addresses are still being looked up, and more customers will come. */
  isGeocoding: boolean;
  /** The map platform doesn't answer, or refuses: there are more customers than can be shown. */
  hasGeocodingFailed: boolean;
}

/** A return to the map within this time reloads nothing, unless something was saved. */
const MAP_REFETCH_INTERVAL_MS = 60_000;
const BACKFILL = { limit: 200, apartMs: 45_000, reloadAfterMs: 12_000 };

const storedSelection = storedScopeSelection('customer_map_filter');

/** Returns whether the backend could add the missing position: it must have the customer and an address. */
const lacksPosition = (row: Fields) =>
  pickAddress(row) !== '' && !isUnsentId(idOf(row)) && ownPosition(row) === null;

/** Adds groups that are known only from the owners' customers. Returns the same object if there are none. */
function withLearnedGroups(members: MemberGroups, rows: readonly MapCustomer[]): MemberGroups {
  const learned = new Map<string, string>();
  for (const row of rows) {
    const [owner, group] = [ownerOf(row), groupOf(row)];
    if (owner && group && !lookUp(members, owner) && !learned.has(owner)) learned.set(owner, group);
  }
  return learned.size > 0 ? { ...members, ...Object.fromEntries(learned) } : members;
}

/** Loads the customers in the map's scope, and reloads them when necessary. */
export class MapRows extends Watched<MapData> {
  private filterReady = false;
  private hasFocus = false;
  private isRunning = false;
  /** Null if the next check must reload. */
  private lastLoad: { at: number; epoch: number } | null = null;
  /** A check came during a load, which may have missed a newly saved customer: check again afterwards. */
  private needsAnotherCheck = false;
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
      isGeocoding: false,
      hasGeocodingFailed: false,
    });
  }

  /** Called once, when the map opens. The first load starts as soon as the scope is known. */
  async loadMapContext(): Promise<void> {
    this.isClosed = false;
    const [mode, stored, viewer] = await Promise.all([
      getAppModeOr('network'),
      storedSelection.read(),
      readMapViewer(),
    ]);
    const isOffline = mode === 'offline';
    // Load the list in parallel with the cap, which may take as long.
    if (!isOffline) void readListed(isOffline).catch(() => undefined);
    this.change({ isOffline, viewer, selection: stored ?? EVERYTHING });
    await this.applyCap(await getServerMapPerm());
    this.filterReady = true;
    void this.check();
    if (isOffline) return;
    void getServerMapPerm({ waits: true }).then((late) => this.applyCap(late));
    // A list that can't be loaded stays empty, and the filter sheet says so.
    await this.loadDirectory().catch(() => undefined);
  }

  /** Applies the cap. On a slow connection it comes after the first load, and some rows then disappear. */
  private async applyCap({ customer: cap }: MapPerm): Promise<void> {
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

  /** Stops geocoding. The remaining addresses follow the next time the map opens. */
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
    // Before the edition and the cap are known, the first load hasn't started, and will use this scope.
    if (this.filterReady) void this.loadMapCustomers();
  }

  private async check(): Promise<void> {
    if (!this.filterReady || !this.hasFocus) return;
    this.needsAnotherCheck = this.isRunning;
    const { lastLoad } = this;
    const isFresh =
      lastLoad?.epoch === netListCacheEpoch() && Date.now() - lastLoad.at < MAP_REFETCH_INTERVAL_MS;
    if (!isFresh || this.isBackfilled) await this.loadMapCustomers();
  }

  /** Does nothing during a load, which applies the scope that is selected at its end. */
  async loadMapCustomers(): Promise<void> {
    if (this.isRunning) return;
    this.isRunning = true;
    // The cached list would still lack the positions that the backend has found.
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
    if (this.needsAnotherCheck) await this.check();
  }

  /** Reloads the customers now, or when the map has the focus again. */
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
      this.change({ isGeocoding: true, hasGeocodingFailed: false });
      void placing
        .lookUp(rows, () => this.change({ mapCustomers: placed() }))
        .then(
          (isDone) =>
            this.placing === placing && this.change({ isGeocoding: false, hasGeocodingFailed: !isDone }),
        );
    }
  }

  /** Returns a test for the customer list's filter and, in the network edition, for the scope and the cap. */
  private async readNarrowing(): Promise<(row: Fields) => boolean> {
    const tests = [listFilterTest(await readSavedFilter())];
    const { isOffline, selection, viewer, memberGroupRef, cap } = this.current();
    if (!isOffline)
      tests.push(scopeTest(selection, viewer, memberGroupRef), capTest(cap, viewer, memberGroupRef));
    return (row) => tests.every((test) => test(row));
  }

  /** Asks the backend to find the missing positions, and reloads the customers a little later. */
  private async askForBackfill(): Promise<void> {
    if (Date.now() - this.backfillAt <= BACKFILL.apartMs) return;
    this.backfillAt = Date.now();
    await apiFetch(
      '/api/v1/map/geocode-backfill',
      patientRequestOptions('POST', { limit: BACKFILL.limit }),
    ).catch(() => undefined);
    setTimeout(() => {
      this.isBackfilled = true;
      void this.check();
    }, BACKFILL.reloadAfterMs);
  }
}
