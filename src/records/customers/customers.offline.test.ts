import { beforeEach, describe, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { sqliteFaults, sqliteFile } from '@/platform/sqlite/index.node';
import { storedRemark } from '@/records/base/customerFields';
import type { Customer, Visit } from '@/records/base/types';

import {
  addLocalCustomer,
  addLocalCustomers,
  batchDeleteLocalCustomers,
  clearCustomerDraft,
  deleteLocalCustomer,
  exportLocalCustomers,
  getCustomerDraft,
  getLocalCustomer,
  getLocalCustomers,
  importLocalCustomers,
  readLocalCustomersRaw,
  saveCustomerDraft,
  saveDraftCustomer,
  saveLocalCustomers,
  searchLocalCustomers,
  updateLocalCustomer,
} from './index';
import {
  addLocalVisit,
  completeInterruptedVisits,
  deleteLocalVisit,
  getAllLocalVisits,
  getAllLocalVisitsCached,
  getLocalVisits,
  moveLocalVisits,
  saveLocalVisits,
  updateLocalVisit,
} from './visits';

beforeEach(async () => {
  resetMemoryCaches();
  await setAppMode('offline');
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

const stored = () => JSON.parse(storedEntries.get('local_customers') ?? '[]') as Record<string, unknown>[];

describe('customers on the phone', () => {
  it('are stored with encrypted personal fields and read back decrypted', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '老王烤肉', phone: '13800138000' });
    expect(id).toMatch(/^local_\d+_[0-9a-z]{9}$/);
    expect(stored()).toMatchObject([
      { id, shop_sign_name: '老王烤肉', phone: expect.stringMatching(/^enc:v1:/) },
    ]);
    resetMemoryCaches();
    expect(await getLocalCustomers()).toMatchObject([{ id, phone: '13800138000' }]);
  });

  it('keep all concurrent changes and leave other fields untouched', async () => {
    const [a, b] = await addLocalCustomers([{ shop_sign_name: '甲', phone: '1' }, { shop_sign_name: '乙' }]);
    await Promise.all([
      updateLocalCustomer(a!.id, { status: '有意向', phone: undefined }),
      updateLocalCustomer(b!.id, { address: '解放路' }),
      addLocalCustomer({ shop_sign_name: '丙' }),
      addLocalVisit(a!.id, { visitType: '实地拜访', visitDate: '2026-03-01' }),
    ]);
    expect(await readLocalCustomersRaw()).toMatchObject([
      { status: '有意向', phone: '1', onsite_visit_count: 1, last_visit_at: '2026-03-01T12:00:00.000Z' },
      { address: '解放路' },
      { shop_sign_name: '丙' },
    ]);
  });

  it("keep the encrypted text of every field that didn't change", async () => {
    const [a, b] = await addLocalCustomers([
      { shop_sign_name: '甲', phone: '1', address: '解放路' },
      { shop_sign_name: '乙', phone: '2' },
    ]);
    const before = stored();
    await updateLocalCustomer(a!.id, { phone: '3' });
    const after = stored();
    expect(after[1]).toEqual(before[1]);
    expect(after[0]).toMatchObject({ address: before[0]!.address });
    expect(after[0]!.phone).not.toBe(before[0]!.phone);

    await saveLocalCustomers((await readLocalCustomersRaw()).reverse());
    expect(stored()).toEqual([after[1], after[0]]);
    resetMemoryCaches();
    expect(await readLocalCustomersRaw()).toMatchObject([{ id: b!.id, phone: '2' }, { phone: '3' }]);
  });

  it('lose a deleted remark under each name that it was stored by', async () => {
    const [imported] = await addLocalCustomers([{ shop_sign_name: '甲', notes: '欠费', remark: null }]);
    await updateLocalCustomer(imported!.id, { remark: null });
    expect(storedRemark((await getLocalCustomer(imported!.id))!)).toBe('');
  });

  it('are updated without losing entries that other code has stored', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '甲' });
    storedEntries.set(
      'local_customers',
      JSON.stringify([{ id: 'local_1', phone: '138' }, ...stored()], null, 2),
    );
    await updateLocalCustomer(id, { phone: '139' });
    expect(storedEntries.get('local_customers')).not.toContain('"138"');
    expect(await readLocalCustomersRaw()).toMatchObject([{ phone: '138' }, { id, phone: '139' }]);
  });

  it('are read back decrypted even if they were saved already encrypted', async () => {
    await addLocalCustomer({ phone: '138' });
    await saveLocalCustomers(stored() as unknown as Customer[]);
    expect(await readLocalCustomersRaw()).toMatchObject([{ phone: '138' }]);
  });

  it("are returned as copies, so that edits on a screen don't change the store", async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '甲' });
    (await getLocalCustomers())[0]!.status = 'changed on the screen';
    expect((await getLocalCustomer(id))?.status).toBeUndefined();
  });

  it('are encrypted once if an older version stored them as plain text', async () => {
    vi.resetModules();
    const fresh = await import('./index');
    const platform = await import('@/platform/keyValue/index.node');
    platform.storedEntries.set('app_mode', 'offline');
    platform.storedEntries.set(
      'local_customers',
      JSON.stringify([{ id: 'local_1', phone: '138' }, { id: 'local_2' }]),
    );
    expect(await fresh.getLocalCustomers()).toMatchObject([{ phone: '138' }, { id: 'local_2' }]);
    expect(platform.storedEntries.get('local_customers')).toContain('enc:v1:');
    expect(await fresh.migrateLocalCustomersPII()).toBe(0);
  });

  it('are deleted with their visits, singly or in a batch', async () => {
    const [a, b, c, d] = await addLocalCustomers([{}, {}, {}, {}]);
    for (const { id } of [a!, b!, c!, d!]) await addLocalVisit(id, { visitType: '电话拜访' });
    expect(await deleteLocalCustomer('local_unknown')).toBe(false);
    expect(await deleteLocalCustomer(a!.id)).toBe(true);
    expect(await getLocalVisits(a!.id)).toEqual([]);
    expect(await getAllLocalVisitsCached()).toHaveLength(3);
    expect(await batchDeleteLocalCustomers([b!.id, c!.id, 'local_unknown'])).toBe(2);
    expect(await getAllLocalVisits()).toMatchObject([{ customer_id: d!.id }]);
    expect(await getLocalCustomers()).toMatchObject([{ id: d!.id }]);
  });
});

describe('exporting and importing customers', () => {
  it('creates new customers from exported text and rejects invalid text', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: 'Metro 广场', phone: '0998-1234' });
    const text = await exportLocalCustomers();
    expect(text).toContain('\n    "phone": "0998-1234"');
    expect(await importLocalCustomers(text)).toBe(1);
    const [first, second] = await searchLocalCustomers('metro');
    expect(first!.id).toBe(id);
    expect(second).toEqual({ ...first, id: expect.stringMatching(/^local_/) });
    expect(second!.id).not.toBe(id);
    for (const other of ['{}', '[1]', 'x']) {
      await expect(importLocalCustomers(other)).rejects.toThrow('导入数据格式错误');
    }
    expect(await searchLocalCustomers('09981234')).toEqual([]);
  });
});

describe('the unfinished form', () => {
  it('is kept encrypted for seven days', async () => {
    await saveCustomerDraft({ shop_sign_name: '甲', phone: '13800138000' });
    expect(storedEntries.get('customer_draft')).not.toContain('13800138000');
    expect(await getCustomerDraft()).toEqual({ shop_sign_name: '甲', phone: '13800138000' });
    vi.spyOn(Date, 'now').mockReturnValueOnce(Date.now() + 7 * 86_400_000 + 1000);
    expect(await getCustomerDraft()).toBeNull();
    await clearCustomerDraft();
    expect(await getCustomerDraft()).toBeNull();
  });
});

describe('drafts', () => {
  it('with the same shop name are saved as one, with the latest intended status', async () => {
    await saveDraftCustomer({
      shopSignName: '老王烤肉',
      status: '我方已签约',
      site_photos: ['file:///a.jpg'],
    });
    const [first] = await readLocalCustomersRaw();
    await saveDraftCustomer({ shop_sign_name: '老王烤肉', status: '暂存', draft_intended_status: '有意向' });
    const all = await readLocalCustomersRaw();
    expect(first).toMatchObject({ status: '暂存', draft_intended_status: '我方已签约', isDraft: true });
    expect(all).toMatchObject([
      {
        id: first!.id,
        createdAt: first!.createdAt,
        draft_intended_status: '有意向',
        site_photos: ['file:///a.jpg'],
      },
    ]);
  });

  it('of an existing customer are kept beside it, one per customer', async () => {
    await saveDraftCustomer({ shop_sign_name: '甲' });
    const customer = await addLocalCustomer({ shop_sign_name: '甲', status: '我方已签约', phone: '138' });
    for (const address of ['解放路', '人民路'])
      await saveDraftCustomer({ id: customer.id, shop_sign_name: '甲', address });
    const rows = await readLocalCustomersRaw();
    expect(rows).toHaveLength(3);
    expect(rows[1]).toEqual(customer);
    expect(rows[2]).toMatchObject({ draft_of: customer.id, isDraft: true, address: '人民路' });
  });
});

describe('visits on the phone', () => {
  const customer = async () => (await addLocalCustomer({ shop_sign_name: '老王烤肉' })).id;

  it('update the visit counts and latest visit date of their customer', async () => {
    const id = await customer();
    const late = await addLocalVisit(id, { visitType: '实地拜访', visitDate: '2026-03-05' });
    const early = await addLocalVisit(id, { visitType: '电话拜访', visitDate: '2026-02-01T08:00:00.000Z' });
    await addLocalVisit(id, { visitType: '状态', visitDate: '2026-01-01' });
    expect(await getLocalCustomer(id)).toMatchObject({
      onsite_visit_count: 1,
      phone_visit_count: 1,
      last_visit_at: '2026-03-05T12:00:00.000Z',
    });

    await updateLocalCustomer(id, { last_visit_at: '2026-02-01T12:00:00.000Z' });
    expect(await getLocalCustomer(id)).toMatchObject({ last_visit_at: '2026-03-05T12:00:00.000Z' });

    expect(
      await updateLocalVisit(early, { visitType: '实地拜访', visitDate: '2026-04-01', content: '改' }),
    ).toBe(true);
    expect(await getLocalCustomer(id)).toMatchObject({
      onsite_visit_count: 2,
      phone_visit_count: 0,
      last_visit_at: '2026-04-01T12:00:00.000Z',
    });
    expect((await getLocalVisits(id))[1]).toMatchObject({ visit_date: '2026-04-01', content: '改' });

    for (const visit of [late, early]) await deleteLocalVisit(id, visit);
    expect(await getLocalCustomer(id)).toMatchObject({
      onsite_visit_count: 0,
      last_visit_at: '2026-01-01T12:00:00.000Z',
    });
    expect(await updateLocalVisit(late, { content: 'x' })).toBe(false);
  });

  it('disappear from the cached list once deleted, even if only the table had them', async () => {
    const id = await customer();
    await saveLocalVisits([{ id: 'restored', customer_id: id, visit_date: '2026-03-01' }]);
    expect(await getAllLocalVisitsCached()).toHaveLength(1);
    await deleteLocalVisit(id, 'restored');
    expect(await getAllLocalVisitsCached()).toEqual([]);
  });

  it('stay with their customer when moving them to another one fails', async () => {
    const [from, to] = [await customer(), await customer()];
    await addLocalVisit(from, { visitType: '实地拜访', content: '甲' });
    sqliteFaults.fail = (sql) => sql.startsWith('UPDATE');
    const move = moveLocalVisits(from, to);
    const visit = addLocalVisit(to, { visitType: '实地拜访', content: '乙' });
    await expect(move).rejects.toThrow();
    await visit;
    const counts = (await readLocalCustomersRaw()).map(({ onsite_visit_count }) => onsite_visit_count);
    expect(counts).toEqual([1, 1]);
    expect(await getLocalVisits(from)).toMatchObject([{ content: '甲' }]);
    expect(await getLocalVisits(to)).toMatchObject([{ content: '乙' }]);
  });

  it('are not rewritten in the table when only their position changes', async () => {
    const id = await customer();
    const visit = await addLocalVisit(id, { visitType: '实地拜访', images: ['data:a'], created_by: '王磊' });
    const before = sqliteFile('customers.db').prepare('SELECT * FROM visits').get();
    expect(before).toMatchObject({ customer_name: '老王烤肉', images: '["data:a"]', updated_by: '王磊' });
    await updateLocalVisit(visit, { latitude: 39.4, longitude: 75.9 });
    expect(sqliteFile('customers.db').prepare('SELECT * FROM visits').get()).toEqual(before);
    expect(await getLocalVisits(id)).toMatchObject([{ latitude: 39.4 }]);
  });
});

describe('when storage fails', () => {
  const snapshot = () => [
    Object.fromEntries([...storedEntries].filter(([key]) => key !== 'app_mode')),
    sqliteFile('customers.db').prepare('SELECT * FROM visits ORDER BY id').all(),
  ];
  const faults = {
    reading: () =>
      (keyValueFaults.fail = (operation, key) => operation === 'get' && key.startsWith('local_')),
    writing: () =>
      (keyValueFaults.fail = (operation, key) => operation === 'set' && key.startsWith('local_')),
    'writing the visit list': () =>
      (keyValueFaults.fail = (operation, key) => operation === 'set' && key.startsWith('local_visits_')),
    'writing the visit table': () => (sqliteFaults.fail = (sql) => /^(INSERT|UPDATE|DELETE)/.test(sql)),
  };
  const works: Record<string, (customer: string, visit: string) => Promise<unknown>> = {
    'adding a customer': () => addLocalCustomer({ shop_sign_name: '乙' }),
    'changing a customer': (customer) => updateLocalCustomer(customer, { phone: '139' }),
    'saving a draft': () => saveDraftCustomer({ shop_sign_name: '乙' }),
    'deleting a customer': (customer) => deleteLocalCustomer(customer),
    'adding a visit': (customer) => addLocalVisit(customer, { visitType: '实地拜访' }),
    'changing a visit': (_, visit) =>
      updateLocalVisit(visit, { visitType: '电话拜访', visitDate: '2026-01-01' }),
    'deleting a visit': (customer, visit) => deleteLocalVisit(customer, visit),
  };
  const onVisitsOnly = (fault: string) => fault.includes('visit');

  for (const [fault, disturb] of Object.entries(faults)) {
    for (const [name, work] of Object.entries(works)) {
      if (onVisitsOnly(fault) && !name.includes('visit')) continue;
      it(`${name} fails and changes nothing when ${fault} fails`, async () => {
        const { id } = await addLocalCustomer({ shop_sign_name: '甲', phone: '138' });
        const visit = await addLocalVisit(id, { visitType: '实地拜访', visitDate: '2026-03-01' });
        const before = snapshot();
        disturb();
        // Fails only once, so that undoing the change works.
        const fail = keyValueFaults.fail;
        if (fail) {
          keyValueFaults.fail = (operation, key) => {
            const fails = fail(operation, key);
            if (fails) keyValueFaults.fail = null;
            return fails;
          };
        }
        await expect(work(id, visit)).rejects.toThrow();
        sqliteFaults.fail = null;
        const after = snapshot();
        expect(after[1]).toEqual(before[1]);
        expect(await readLocalCustomersRaw()).toMatchObject([
          { id, phone: '138', onsite_visit_count: 1, last_visit_at: '2026-03-01T12:00:00.000Z' },
        ]);
        expect(await getLocalVisits(id)).toHaveLength(1);
      });
    }
  }

  it('shows a corrupt customer list as empty and never overwrites it', async () => {
    await addLocalCustomer({ shop_sign_name: '甲' });
    const torn = storedEntries.get('local_customers')!.slice(0, -3);
    storedEntries.set('local_customers', torn);
    resetMemoryCaches();
    expect(await getLocalCustomers()).toEqual([]);
    await expect(addLocalCustomer({ shop_sign_name: '乙' })).rejects.toThrow('本地数据无法读取');
    await expect(saveDraftCustomer({ shop_sign_name: '乙' })).rejects.toThrow();
    await expect(readLocalCustomersRaw()).rejects.toThrow();
    expect(storedEntries.get('local_customers')).toBe(torn);
  });

  it("frees space once on a full phone and reports when that isn't enough", async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '甲' });
    storedEntries.set('local_all_visits', '[]');
    let failures = 1;
    keyValueFaults.fail = (operation, key) => {
      if (operation === 'set' && key === 'local_customers' && failures-- > 0)
        throw new Error('QuotaExceededError');
      return false;
    };
    await updateLocalCustomer(id, { phone: '138' });
    expect(storedEntries.has('local_all_visits')).toBe(false);
    failures = 2;
    await expect(saveLocalCustomers([])).rejects.toThrow('存储空间不足，请导出数据后清理浏览器缓存');
    expect(await getLocalCustomers()).toMatchObject([{ id, phone: '138' }]);
  });
});

it('repairs visits and their counts at the next start if the app ended mid-change', async () => {
  const visit = (content: string) => ({ content, visitType: '电话拜访', visitDate: '2026-03-01' });
  const works = {
    add: (id: string) => addLocalVisit(id, visit('新')),
    change: (_: string, visitId: string) => updateLocalVisit(visitId, visit('改')),
    remove: deleteLocalVisit,
    hand: async (id: string) => moveLocalVisits(id, (await readLocalCustomersRaw())[0]!.id),
    delete: deleteLocalCustomer,
  };
  await addLocalCustomer({ shop_sign_name: '甲' });
  for (const work of Object.values(works)) {
    for (let touches = 0; touches < 7; touches++) {
      const { id } = await addLocalCustomer({ shop_sign_name: '乙' });
      const visitId = await addLocalVisit(id, visit('旧'));
      let left = touches;
      const isOver = () => left-- <= 0;
      keyValueFaults.fail = (operation) => /set|remove/.test(operation) && isOver();
      sqliteFaults.fail = (sql) => !sql.startsWith('SELECT') && isOver();
      await work(id, visitId).catch(() => undefined);
      keyValueFaults.fail = sqliteFaults.fail = null;
      resetMemoryCaches();
      await completeInterruptedVisits();

      const rows = await getAllLocalVisits();
      const customers = await readLocalCustomersRaw();
      const shown = (visits: Visit[]) => visits.map((one) => `${one.id} ${one.content}`).sort();
      for (const customer of customers) {
        const list = await getLocalVisits(customer.id);
        expect(shown(list)).toEqual(shown(rows.filter(({ customer_id }) => customer_id === customer.id)));
        expect(customer.phone_visit_count ?? 0).toBe(list.length);
      }
      expect(rows.filter(({ customer_id }) => !customers.some((one) => one.id === customer_id))).toEqual([]);
    }
  }
});
