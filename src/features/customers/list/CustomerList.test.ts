import { groups, people } from '~server/company/seed/people';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';

import { SCREEN_TIMEOUT_MS } from '@/core/backend/apiClient';
import { delay } from '@/core/lib/async';
import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { onDataOutdated } from '@/records/upkeep/autoCustomerSync';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { keyValue } from '@/platform/keyValue';
import { storedEntries } from '@/platform/keyValue/index.node';
import { clearNetCustomersCache } from '@/records/base/answers/networkListCache';
import {
  addLocalCustomer,
  addLocalCustomers,
  deleteLocalCustomer,
  flushPendingCustomerOps,
  readCustomerOutlines,
  saveDraftCustomer,
  updateLocalCustomer,
  readSavedFilter,
} from '@/records/customers';
import { addLocalVisit, getLocalVisits } from '@/records/customers/visits';
import { getFloatingFilterConfig } from '@/records/people/button/config';
import { emptyFilter, writeCreatorFilter } from '@/records/people/filter';

import { visitRows } from '../detail/visitRows';
import { listSearches } from '../searches';
import { NOTHING_SELECTED, toggleMany, withBackendIds } from './batch/selection';
import { CustomerList } from './CustomerList';
import { handOverFilter } from './filters/savedFilter';

const company = await companyForTests({ seed: true });
const SALESMAN = '13900000005';

const names = (list: CustomerList) => list.current().rows.map((row) => row.shop_sign_name);
const stored = (key: string) => JSON.parse(storedEntries.get(key) ?? 'null') as unknown;
const opened = async () => {
  const list = new CustomerList();
  await list.handleFocus();
  return list;
};

// Waits for pending writes, which would otherwise reach the next test.
afterEach(async () => void (await readSavedFilter()));

describe('in the offline edition', () => {
  beforeEach(() => setAppMode('offline'));

  const fill = (count: number) =>
    addLocalCustomers(
      Array.from({ length: count }, (_, index) => ({
        shop_sign_name: `客户${index}`,
        status: index % 2 ? '有意向' : '待跟进',
      })),
    );

  it('turns pages, and goes back one when the last page becomes empty', async () => {
    const customers = await fill(41);
    const list = await opened();
    await list.loadCustomerPage(3);
    expect(list.current()).toMatchObject({ page: 3, pages: 3, total: 41 });
    expect(list.matchingIds()).toHaveLength(41);
    const [last] = list.current().rows;
    await deleteLocalCustomer(customers.find(({ id }) => id === last!.id)!.id);
    await list.refresh('changed');
    expect(list.current()).toMatchObject({ page: 2, pages: 2, total: 40 });
    await eventually(() => expect(storedEntries.get('customer_list_page')).toBe('2'));
    expect((await opened()).current().page).toBe(2);
  });

  it("doesn't show a draft of changes as never visited", async () => {
    const customer = await addLocalCustomer({ shop_sign_name: '天山酒店' });
    await addLocalVisit(customer.id, { visitType: '实地拜访' });
    await saveDraftCustomer({ ...customer, wechat: 'wx' });
    const { rows } = (await opened()).current();
    const visitedAt = (isDraft: boolean) =>
      rows.filter(({ id }) => (id !== customer.id) === isDraft).map(({ last_visit_at }) => last_visit_at);
    expect([visitedAt(true), visitedAt(false)]).toEqual([[undefined], [expect.any(String)]]);
  });

  it('shows the first rows completely before the rest is decrypted', async () => {
    await addLocalCustomers(
      Array.from({ length: 150 }, (_, index) => ({
        shop_sign_name: `客户${index}`,
        phone: `139000${10_000 + index}`,
      })),
    );
    resetMemoryCaches();
    const list = new CustomerList();
    const shown: { phones: string[]; isDecrypted: Promise<boolean> }[] = [];
    list.subscribe(() => {
      const phones = list.current().rows.map(({ phone }) => phone);
      if (phones.length > 0)
        shown.push({ phones, isDecrypted: readCustomerOutlines().then((found) => !found) });
    });
    await list.handleFocus();
    expect(await shown[0]!.isDecrypted).toBe(false);
    for (const { phones } of shown) expect(phones).toEqual(shown.at(-1)!.phones);
    expect(shown[0]!.phones.filter((phone) => /^139\d{8}$/.test(phone))).toHaveLength(20);
  });

  it.each([{ keyword: '+86 139 0001 00' }, { route: '其他地区' }])(
    'shows the first results for %o before everything is decrypted',
    async (filter) => {
      await addLocalCustomers(
        Array.from({ length: 4000 }, (_, index) => ({
          shop_sign_name: `客户${index}`,
          phone: `139000${10_000 + index}`,
          address: index % 9 ? '解放北路' : '疏勒县解放北路',
          remark: '年底到期',
        })),
      );
      resetMemoryCaches();
      // On a phone it takes ten times as long.
      const [began, start] = [Date.now(), performance.now()];
      const clock = vi.spyOn(Date, 'now').mockImplementation(() => began + 10 * (performance.now() - start));
      onTestFinished(() => clock.mockRestore());
      const list = new CustomerList();
      const shown: { rows: string[]; isSearching: boolean }[] = [];
      list.subscribe(() => shown.push({ rows: names(list), isSearching: list.current().isSearching }));
      const begun = new Promise<void>((resolve) => {
        list.subscribe(() => list.current().isSearching && resolve());
      });
      const search = filter.keyword ? list.search(filter.keyword) : list.applyFilter(filter);
      await begun;
      expect(list.current().pages).toBe(1);
      const all = list.allMatchingIds();
      await search;

      const found = names(list);
      expect(list.current().isSearching).toBe(false);
      const early = shown.filter((state) => state.isSearching && state.rows.length > 0);
      expect(early).not.toEqual([]);
      for (const { rows } of early) expect(found.slice(0, rows.length)).toEqual(rows);
      expect(await all).toEqual(list.matchingIds());

      // The same customers are found once the list is cached.
      const { total } = list.current();
      await list.refresh('quiet');
      expect([names(list), list.current().total]).toEqual([found, total]);
    },
  );

  it('shows changes from other screens on return, with the latest note and visit date', async () => {
    const [first, second] = await fill(2);
    const list = await opened();
    await addLocalVisit(first!.id, { visitType: '电话拜访', visitDate: '2099-01-02', content: '新的' });
    await addLocalVisit(first!.id, { visitType: '线上拜访', visitDate: '2099-01-01', content: '旧的' });
    await addLocalVisit(first!.id, { visitType: '状态', visitDate: '2099-01-03', content: '改了状态' });
    await list.handleFocus();
    expect(list.current().rows[0]).toMatchObject({
      id: first!.id,
      last_visit_content: '新的',
      last_visit_at: '2099-01-03',
      phone_visit_count: 1,
      onsite_visit_count: 1,
    });
    await updateLocalCustomer(second!.id, { shop_sign_name: '改名' });
    await addLocalCustomer({ shop_sign_name: '新客户' });
    await list.handleFocus();
    expect(new Set(names(list))).toEqual(new Set(['客户0', '改名', '新客户']));
  });

  it.each([
    ['before', -1, '手写的'],
    ['after', 1, '照片的'],
  ])(
    'with a photo taken %s the typed visit of that day, the later of the two is the last note',
    async (_, hours, note) => {
      const noon = new Date(2026, 2, 5, 12).getTime();
      vi.setSystemTime(noon);
      onTestFinished(() => void vi.useRealTimers());
      const { id } = (await fill(1))[0]!;
      await addLocalVisit(id, { visitDate: '2026-03-05', content: '手写的' });
      await addLocalVisit(id, {
        visitDate: new Date(noon + hours * 3_600_000).toISOString(),
        content: '照片的',
      });
      await addLocalVisit(id, { visitDate: '2026-03-04', content: '补记的' });
      expect((await opened()).current().rows[0]!.last_visit_content).toBe(note);
      expect(visitRows(await getLocalVisits(id)).at(-1)!.content).toBe(note);
    },
  );

  it("doesn't reorder touched rows until the list is opened again", async () => {
    await fill(3);
    const list = await opened();
    const [first, second, last] = names(list);
    list.noteTouch();
    await updateLocalCustomer(list.current().rows[2]!.id, { contact_name: '古丽' });
    await list.refresh('quiet');
    expect(names(list)).toEqual([first, second, last]);
    expect(list.current().rows[2]!.contact_name).toBe('古丽');
    await list.handleFocus();
    expect(names(list)).toEqual([last, first, second]);
  });

  it('keeps a filter chosen while the list is reloading', async () => {
    await fill(2);
    const list = await opened();
    await list.applyFilter({ status: '有意向' });
    const focus = list.handleFocus();
    await list.applyFilter({ status: '待跟进' });
    await focus;
    expect(list.current().filter.status).toBe('待跟进');
  });

  it('keeps the same row objects where nothing has changed', async () => {
    await fill(3);
    const list = await opened();
    const before = list.current().rows;
    await list.refresh();
    expect(list.current().rows.every((row, index) => row === before[index])).toBe(true);
  });

  it('saves the filter with search and creator, and restores it when opened again', async () => {
    await fill(4);
    const list = await opened();
    await list.applyFilter({
      status: '有意向',
      time: '自定义',
      customStartDate: '2020-01-01',
      customEndDate: '2099-01-01',
    });
    await list.search('客户3');
    expect(names(list)).toEqual(['客户3']);
    await eventually(() =>
      expect(stored('filter_global')).toMatchObject({
        status: '有意向',
        keyword: '客户3',
        route: '',
        creator: null,
      }),
    );
    await list.choosePeople({ ...emptyFilter(), selectedCreators: ['王磊'], selectedCreator: '王磊' });
    await eventually(() => expect(stored('filter_global')).toMatchObject({ creator: '王磊' }));
    await list.choosePeople(emptyFilter());

    const again = await opened();
    expect(again.current().filter).toMatchObject({
      keyword: '客户3',
      status: '有意向',
      customStartDate: '2020-01-01',
    });
    expect(names(again)).toEqual(['客户3']);
    await again.applyFilter({ status: '' });
    await list.handleFocus();
    expect(list.current().filter.status).toBe('有意向');
  });

  it('applies a filter handed over by the statistics once, starting at the first page', async () => {
    await fill(50);
    const list = await opened();
    await list.loadCustomerPage(2);
    await keyValue.set('filter_status', '有意向');
    await keyValue.set('filter_visit_count', '0');
    await keyValue.set('filter_from_stats', 'true');
    const onHanded = vi.fn();
    await list.handleFocus(onHanded);
    expect(onHanded).toHaveBeenCalledWith({ status: '有意向', visitCount: '0' });
    expect(list.current()).toMatchObject({
      page: 1,
      total: 25,
      filter: { status: '有意向', visitCount: '0' },
    });
    expect([...storedEntries.keys()].filter((key) => /^filter_(?!global)/.test(key))).toEqual([]);
  });

  it("opened from a statistics figure, doesn't list a draft of changes as a second customer", async () => {
    const [first] = await fill(2);
    await saveDraftCustomer({ ...first, business_type: '酒店' });
    await updateLocalCustomer(first!.id, { business_type: '酒店' });
    await handOverFilter({ filter_business_type: '酒店' });
    const list = new CustomerList(true);
    await list.handleFocus();
    expect(list.matchingIds()).toEqual([first!.id]);
  });

  it('searches visit notes once typing pauses', async () => {
    const [first] = await fill(2);
    await addLocalVisit(first!.id, { visitType: '实地拜访', content: '领导不在，改天再来' });
    const list = await opened();
    list.filterByNote('领');
    list.filterByNote('领导');
    expect(list.current()).toMatchObject({ filter: { visitNote: '领导' }, total: 2 });
    await eventually(() => expect(names(list)).toEqual(['客户0']));
  });
});

describe('with the backend', () => {
  beforeEach(async () => {
    for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
    await setAppMode('network');
    await signInOnPhone(company, SALESMAN);
  });

  it('shows only the result of the latest load', async () => {
    const list = await opened();
    const release = company.faults.hold(({ query }) => query.status === '有意向');
    const slow = list.applyFilter({ status: '有意向' });
    await eventually(() => expect(list.current().loading).toBe('filter'));
    await list.applyFilter({ status: '' });
    const { total } = list.current();
    release();
    await slow;
    expect(list.current()).toMatchObject({ total, filter: { status: '' } });
  });

  it('a slow reload shows no warning banner above touched rows', async () => {
    const list = await opened();
    await eventually(() => expect(list.current()).toMatchObject({ isWhole: true, isReadingVisits: false }));
    list.noteTouch();
    clearNetCustomersCache();
    const release = company.faults.hold('GET /api/v1/customers');
    const reading = list.refresh('quiet');
    await delay(SCREEN_TIMEOUT_MS + 200);
    expect(list.current()).toMatchObject({ isWhole: true, loading: 'quiet' });
    release();
    await reading;
    expect(list.current()).toMatchObject({ isWhole: true, loading: null });

    // Without an answer, the list shows that it is incomplete.
    company.faults.refuse(/customers/);
    clearNetCustomersCache();
    await list.refresh('quiet');
    expect(list.current().isWhole).toBe(false);
  });

  it('shows customers while their visits are still loading', async () => {
    const release = company.faults.hold('POST /api/v1/customer-timeline/batch-by-customers');
    const list = new CustomerList();
    // On a busy machine, the visits may come later than the first load.
    onTestFinished(onDataOutdated(() => list.refresh('quiet')));
    void list.handleFocus();
    await eventually(() => expect(list.current().isLoaded).toBe(true));
    const withNote = () => list.current().rows.filter((row) => row.last_visit_content).length;
    expect(withNote()).toBe(0);
    release();
    await eventually(() => expect(withNote()).toBeGreaterThan(0));
  });

  it('shows late visits once they arrive, and never as missing before', async () => {
    const release = company.faults.hold('POST /api/v1/customer-timeline/batch-by-customers');
    const list = await opened();
    const withNote = () => list.current().rows.filter((row) => row.last_visit_content).length;
    expect(withNote()).toBe(0);
    const unvisited = new Set<string>();
    const note = () =>
      list.current().rows.forEach((row) => row.last_visit_at === null && unvisited.add(row.id));
    onTestFinished(list.subscribe(note));
    onTestFinished(onDataOutdated(() => list.refresh('quiet')));
    release();
    await eventually(() => expect(withNote()).toBeGreaterThan(0));
    // In the meantime, no visited customer was shown as unvisited.
    expect(list.current().rows.filter((row) => row.last_visit_at && unvisited.has(row.id))).toEqual([]);
  });

  it('loads visits in batches from the top, and never shows unloaded ones as missing', async () => {
    const me = company.as(SALESMAN);
    const customers = Array.from({ length: 150 }, (_, at) => ({ shopSignName: `新店${at}` }));
    await me.post('/api/v1/customers/import', { customers });
    const isGroup = (size: 'first' | 'second') => (request: { path: string; body: unknown }) =>
      request.path.endsWith('batch-by-customers') &&
      (size === 'first') === ((request.body as { customer_ids: string[] }).customer_ids.length === 100);
    const release = company.faults.hold(isGroup('second'));
    company.faults.refuse(isGroup('second'), 2);
    const list = await opened();
    onTestFinished(onDataOutdated(() => list.refresh('quiet')));
    const known = () => list.current().rows.map(({ last_visit_at }) => last_visit_at);
    await eventually(() => expect(known()).toEqual(Array(20).fill(null)));
    await list.loadCustomerPage(7);
    expect(known()).toEqual(Array(20).fill(undefined));
    expect(list.current()).toMatchObject({ isReadingVisits: true, isWhole: true });
    await list.applyFilter({ visitCount: '0' });
    expect(list.current().total).toBe(100);

    // The connection breaks: visits already read still count, and a group that fails once is requested again.
    release();
    await eventually(() =>
      expect(list.current()).toMatchObject({ isReadingVisits: false, isWhole: false, total: 100 }),
    );
    company.faults.refuse(isGroup('second'), 1);
    await list.refresh('pull');
    await eventually(() => expect(list.current()).toMatchObject({ isReadingVisits: false, isWhole: true }));
    expect(list.current().total).toBeGreaterThan(150);
  });

  it('a customer created offline stays selected after it is uploaded', async () => {
    const list = await opened();
    company.faults.refuse(/./);
    await addLocalCustomer({ shop_sign_name: '离线新建' });
    await list.refresh('pull');
    const first = () => [list.current().rows[0]!.id];
    const marked = toggleMany(NOTHING_SELECTED, 'hasPage', first());
    company.faults.clear();
    await flushPendingCustomerOps();
    expect(withBackendIds(marked, list.matchingIds)).toEqual(marked);
    await list.refresh('pull');
    expect([...withBackendIds(marked, list.matchingIds).ids]).toEqual(first());
    expect(marked.ids).not.toContain(first()[0]);
  });

  it('keeps the list offline, including customers added or changed meanwhile', async () => {
    const list = await opened();
    const { total, rows } = list.current();
    expect(total).toBeGreaterThan(1);
    company.faults.refuse(/./);
    const [, changed] = rows;
    await updateLocalCustomer(changed!.id, { shop_sign_name: '离线改名' });
    await addLocalCustomer({ shop_sign_name: '离线新建' });
    await list.refresh('pull');
    expect(list.current().total).toBe(total + 1);
    expect(list.current()).toMatchObject({ isWhole: false, isOnlyUnsent: false });
    await list.search('离线');
    expect(new Set(names(list))).toEqual(new Set(['离线改名', '离线新建']));
    // After a restart only unsent changes are known, and the list says so.
    resetMemoryCaches();
    expect((await opened()).current()).toMatchObject({ isWhole: false, isOnlyUnsent: true, total: 2 });
  });

  it('reports a failed first load; later failures show the cached list, also filtered', async () => {
    company.faults.answer('GET /api/v1/customers', 500);
    const list = await opened();
    expect(list.current()).toMatchObject({ isLoaded: false, hasFailed: true, loading: null });
    company.faults.clear();
    await list.refresh();
    expect(list.current()).toMatchObject({ isLoaded: true, hasFailed: false });
    const { rows } = list.current();
    company.faults.answer('GET /api/v1/customers', 500);
    await list.refresh();
    expect(list.current()).toMatchObject({ rows, isWhole: false });
    await list.applyFilter({ status: '有意向' });
    expect(list.current().rows.map(({ status }) => status)).toContain('有意向');
    expect(list.current().rows.every(({ status }) => status === '有意向')).toBe(true);
  });

  it("opened from a statistics figure, shows all counted customers and keeps the tab's filter", async () => {
    await writeCreatorFilter({ ...emptyFilter(), scope: 'self' });
    const tab = await opened();
    await tab.applyFilter({ status: '有意向' });
    const { total } = tab.current();
    await handOverFilter({ filter_status: '有意向' });
    const list = new CustomerList(true);
    await list.handleFocus();
    expect(list.current().total).toBeGreaterThan(total);
    await list.applyFilter({ status: '', keyword: '店' });
    const rest = names(list);
    await list.handleFocus();
    expect(names(list)).toEqual(rest);

    await tab.handleFocus();
    expect(tab.current()).toMatchObject({ total, filter: { status: '有意向', keyword: '' } });
    expect((await opened()).current().filter).toEqual(tab.current().filter);
  });

  it("shows all visible customers if the backend forbids the role's default scope", async () => {
    await signInOnPhone(company, '13900000004');
    const list = await opened();
    const { total } = list.current();
    await list.choosePeople({ ...emptyFilter(), scope: 'all' });
    const all = list.current().total;
    expect(all).toBeGreaterThan(total);
    company.setSetting('floating_filter_scope', 'self');
    await getFloatingFilterConfig(true);
    await list.handleFocus();
    expect(list.current().total).toBe(all);
    company.setSetting('floating_filter_scope', 'all');
  });

  it("uses the cached user until the backend answers, then the user's new group", async () => {
    await writeCreatorFilter({ ...emptyFilter(), scope: 'self' });
    const release = company.faults.hold('GET /api/v1/user/me');
    const list = await opened();
    const own = list.current().total;
    expect(own).toBeGreaterThan(0);
    await list.choosePeople({ ...emptyFilter(), scope: 'group' });
    expect(list.current().total).toBeGreaterThan(own);
    company.db.update('users', SALESMAN, { group_id: groups.county });
    onTestFinished(() => void company.db.update('users', SALESMAN, { group_id: groups.city }));
    release();
    const owners = () => list.matchingIds().map((id) => list.recordOf({ id } as never)!.ownerUserId);
    await eventually(() => expect(owners()).toContain(people.chenGang));
  });
});

it('restores a search only for the account that made it', async () => {
  await signInOnPhone(company, SALESMAN);
  await (await opened()).search('13800138000');
  await listSearches.save(['13800138000']);
  storedEntries.set('customer_duplicate_history', '["13800138000"]');
  expect((await opened()).current().filter.keyword).toBe('13800138000');
  await signInOnPhone(company, '13900000006');
  expect((await opened()).current().filter.keyword).toBe('');
  expect(await listSearches.read()).toEqual([]);
  expect(stored('customer_duplicate_history')).toBeNull();
});
