import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { where } from '../base/store';
import { DAY } from '../base/time';
import { groups, people, teams } from '../seed/people';
import { deleteCustomers } from './records';

let company: TestCompany;
beforeAll(async () => {
  company = await startCompany({ now: '2026-03-06T10:00:00+08:00' });
});
afterAll(() => company.stop());
beforeEach(() => void deleteCustomers(company, where('1')));

type Fields = Record<string, unknown>;
const API = '/api/v1/customers';
const create = async (phone: string, fields: Fields) =>
  (await company.as(phone).post(API, { shopSignName: '天山超市', ...fields })).data;
const signs = (list: Fields[]) => list.map((customer) => customer.shopSignName).sort();
const listed = async (phone: string, query = '') =>
  signs((await company.as(phone).get(`${API}?pageSize=500&${query}`)).data.customers);

describe('visible customers', () => {
  beforeEach(async () => {
    await create(people.wangLei, { shopSignName: '王磊的' });
    await create(people.liNa, { shopSignName: '李娜的' });
    await create(people.chenGang, { shopSignName: '陈刚的' });
    await create(people.sunTao, {
      shopSignName: '孙涛的',
      contactPhone: '13812345678',
      region: '阿克苏',
      lat: 41.1,
    });
  });

  it.each([
    ['the scope "self"', people.liNa, ['李娜的']],
    ['the scope "own group"', people.wangLei, ['李娜的', '王磊的']],
    ['the scope "team"', people.chenGang, ['李娜的', '王磊的', '陈刚的']],
    ['the scope "all"', people.wuJing, ['孙涛的', '李娜的', '王磊的', '陈刚的']],
    ['a team manager', people.kashgarAdmin, ['李娜的', '王磊的', '陈刚的']],
    ['an administrator', people.admin, ['孙涛的', '李娜的', '王磊的', '陈刚的']],
  ])('are the right ones for %s', async (_, phone, expected) => {
    expect(await listed(phone)).toEqual(expected);
  });

  it('follow their owner to another team', async () => {
    company.db.update('users', people.liNa, { team_id: teams.aksu, group_id: groups.aksuOne });
    expect(await listed(people.wangLei)).toEqual(['王磊的']);
    expect(await listed(people.sunTao)).toEqual(['孙涛的', '李娜的']);
    company.db.update('users', people.liNa, { team_id: teams.kashgar, group_id: groups.city });
  });

  it('include others on the map, without details and read-only, as far as the map setting allows', async () => {
    const wangLei = company.as(people.wangLei);
    const { data } = await wangLei.get(`${API}?map=1`);
    const other = data.list.find((customer: Fields) => customer.shopSignName === '孙涛的');
    expect(other).toMatchObject({
      restricted: true,
      region: '阿克苏',
      lat: 41.1,
      ownerUserId: people.sunTao,
    });
    expect(other).not.toHaveProperty('contactPhone');
    expect(data.list.find((customer: Fields) => customer.shopSignName === '李娜的')).not.toHaveProperty(
      'restricted',
    );

    expect((await wangLei.get(`${API}/${other.id}?map=1`)).data).toEqual(other);
    expect((await wangLei.get(`${API}/${other.id}`)).status).toBe(404);
    expect((await wangLei.put(`${API}/${other.id}`, { remark: 'x' })).status).toBe(404);

    company.setSetting('map_scope', 'team');
    expect(await listed(people.wangLei, 'map=1')).toEqual(['李娜的', '王磊的', '陈刚的']);
    company.setSetting('map_scope', 'all');
  });
});

it('finds customers by keyword, exact field and date range', async () => {
  await create(people.wangLei, {
    shopSignName: 'Xinjiang Hotel',
    customerStatus: '有意向',
    renewalDate: '2026-03-31',
  });
  await create(people.wangLei, {
    shopSignName: '50%折扣店',
    address: '人民东路8号',
    contractExpiryDate: '2026/3/9',
  });
  await create(people.wangLei, { shopSignName: '五金店', contractExpiryDate: '2026-04-01T00:00:00+08:00' });
  const cases: [string, string[]][] = [
    ['keyword=xinjiang+hotel', ['Xinjiang Hotel']],
    ['keyword=0%25折', ['50%折扣店']],
    ['keyword=东路', ['50%折扣店']],
    ['status=有意向', ['Xinjiang Hotel']],
    ['status=待跟进', ['50%折扣店', '五金店']],
    ['contractExpiryFrom=2026-03-09&contractExpiryTo=2026-04-01', ['50%折扣店', '五金店']],
    ['contractExpiryTo=2026-03-31', ['50%折扣店']],
    ['renewalDateTo=2026-03-31&status=', ['Xinjiang Hotel']],
  ];
  for (const [query, expected] of cases) expect(await listed(people.wangLei, query), query).toEqual(expected);
});

it('updates only the fields sent, clears empty ones and keeps value types', async () => {
  const { id } = await create(people.wangLei, {
    contact_phone: '13800000000',
    contractPrice: 0.42,
    monthlyVolume: '12000',
    needsGreenPower: false,
    sitePhotos: '["/uploads/a.jpg"]',
    remark: '旧',
  });
  company.clock.advance(60_000);
  const liNa = company.as(people.liNa);
  expect((await liNa.put(`${API}/${id}`, { remark: 'x' })).status).toBe(404);

  const { data } = await company
    .as(people.kashgarOwner)
    .put(`${API}/${id}`, { remark: '', customer_status: '', contract_price: 0 });
  expect(data).toMatchObject({
    shopSignName: '天山超市',
    contactPhone: '13800000000',
    customerStatus: '待跟进',
    contractPrice: 0,
    monthlyVolume: '12000',
    needsGreenPower: false,
    sitePhotos: ['/uploads/a.jpg'],
    remark: null,
    ownerUserId: people.wangLei,
    ownerName: '王磊',
    createdBy: '王磊',
    lastEditedBy: '马志强',
    createdAt: '2026-03-06T10:00:00+08:00',
    updatedAt: '2026-03-06T10:01:00+08:00',
  });
});

it('only a manager of the new owner can reassign a customer', async () => {
  const { id } = await create(people.wangLei, { ownerUserId: people.liNa });
  const give = async (by: string, to: string) =>
    (await company.as(by).put(`${API}/${id}`, { ownerUserId: to })).data.ownerUserId;
  expect(await give(people.wangLei, people.liNa)).toBe(people.wangLei);
  expect(await give(people.kashgarOwner, people.sunTao)).toBe(people.wangLei);
  expect(await give(people.kashgarOwner, people.liNa)).toBe(people.liNa);
  expect(await give(people.admin, people.sunTao)).toBe(people.sunTao);
});

it('deletes customers only with permission, and never returns them again', async () => {
  const mine = await create(people.liNa, { shopSignName: '李娜的' });
  const other = await create(people.sunTao, {});
  expect((await company.as(people.liNa).delete(`${API}/${mine.id}`)).status).toBe(403);
  const wangLei = company.as(people.wangLei);
  expect((await wangLei.post(`${API}/batch-delete`, { ids: [mine.id, other.id, 'unknown'] })).data).toEqual({
    deleted: [mine.id],
    failed: [other.id, 'unknown'],
  });
  expect((await wangLei.get(`${API}/${mine.id}`)).status).toBe(404);
  expect(await listed(people.admin)).toEqual(['天山超市']);
});

describe('public pool', () => {
  const release = (phone: string, id: string, how = 'release') =>
    company.as(phone).post(`${API}/${id}/${how}`);

  it('owners and managers release customers, everyone sees them, and only one claim succeeds', async () => {
    const { id } = await create(people.liNa, {});
    expect((await release(people.wangLei, id)).status).toBe(403);
    expect((await release(people.chenGang, id, 'recycle')).status).toBe(403);
    expect((await release(people.kashgarAdmin, id, 'recycle')).status).toBe(200);

    expect(await listed(people.liNa)).toEqual([]);
    expect(await listed(people.admin, 'map=1')).toEqual([]);
    expect(await listed(people.sunTao, 'poolStatus=public_sea')).toEqual(['天山超市']);
    expect((await company.as(people.sunTao).get(`${API}/sea-stats`)).data).toEqual({ count: 1 });
    expect((await company.as(people.sunTao).get(`${API}/${id}`)).data).toMatchObject({
      poolStatus: 'public_sea',
      ownerUserId: null,
      returnDate: '2026-03-06T10:01:00+08:00',
    });

    const claims = await Promise.all(
      [people.sunTao, people.wangLei, people.liNa].map((phone) => release(phone, id, 'claim')),
    );
    expect(claims.map(({ status }) => status).sort()).toEqual([200, 409, 409]);
    const winner = claims.find(({ status }) => status === 200)!.data;
    expect(winner).toMatchObject({ poolStatus: 'private', returnDate: null });
    expect((await release(winner.ownerUserId, id, 'claim')).status).toBe(200);
    expect((await release(people.sunTao, 'unknown', 'claim')).status).toBe(404);
  });

  it("takes back a claimed customer that isn't visited within 30 days", async () => {
    const [visited, forgotten] = await Promise.all(
      ['去过的', '没去的'].map(async (shopSignName) => {
        const { id } = await create(people.liNa, { shopSignName });
        await release(people.liNa, id);
        await release(people.wangLei, id, 'claim');
        return id as string;
      }),
    );
    await company
      .as(people.wangLei)
      .post('/api/v1/customer-timeline', { customer_id: visited, type: '电话拜访' });
    company.clock.advance(30 * DAY - 1);
    expect(await listed(people.wangLei)).toEqual(['去过的', '没去的'].sort());
    company.clock.advance(1);
    expect(await listed(people.wangLei)).toEqual(['去过的']);
    expect((await company.as(people.liNa).get(`${API}/${forgotten}`)).data.poolStatus).toBe('public_sea');
  });
});

describe('import', () => {
  const load = (phone: string, customers: Fields[], more: Fields = {}) =>
    company.as(phone).post(`${API}/import`, { customers, ...more });

  it('reads spreadsheet rows and records of backups', async () => {
    const { data } = await load(people.wangLei, [
      {
        id: 'local_1',
        shop_sign_name: '一号店',
        phone: 13800000001,
        status: 'pending',
        visit_type: 'onsite',
        route: '喀什市',
        notes: '靠近市场',
        latitude: 39.47,
        unified_social_credit_code: 'enc:v1:abc',
      },
      { company_name: '二号公司', status: '有意向' },
      { phone: '13800000002' },
    ]);
    expect(data).toEqual({ imported: 2, updated: 0, skipped: 0, failed: ['第 3 行：缺少门头名称'] });
    const { list } = (await company.as(people.wangLei).get(`${API}?keyword=一号店`)).data;
    expect(list[0]).toMatchObject({
      contactPhone: 13800000001,
      customerStatus: '待跟进',
      visitType: '实地拜访',
      region: '喀什市',
      remark: '靠近市场',
      lat: 39.47,
    });
    expect(list[0]).not.toHaveProperty('creditCode');
    expect(await listed(people.wangLei)).toEqual(['一号店', '二号公司']);
  });

  const old = { shop_sign_name: ' 天山超市 ', remark: '新', address: '', updated_at: '2020-01-01T00:00:00Z' };
  const recent = { ...old, updated_at: '2999-01-01T00:00:00Z' };
  it.each([
    ['skip', old, { imported: 0, updated: 0, skipped: 1 }, '旧'],
    ['merge', old, { imported: 0, updated: 1, skipped: 0 }, '新'],
    ['latest', old, { imported: 0, updated: 0, skipped: 1 }, '旧'],
    ['latest', recent, { imported: 0, updated: 1, skipped: 0 }, '新'],
    ['overwrite', old, { imported: 1, updated: 0, skipped: 0 }, '新'],
  ])('imports a row of an existing customer in the mode %s', async (mode, row, counts, remark) => {
    await create(people.wangLei, { remark: '旧', address: '人民路' });
    await create(people.wangLei, { shopSignName: '另一家' });
    expect((await load(people.wangLei, [row], { mode })).data).toEqual({ ...counts, failed: [] });
    const { list } = (await company.as(people.wangLei).get(API)).data;
    const customer = list.find(({ shopSignName }: Fields) => String(shopSignName).includes('天山'));
    expect(customer.remark).toBe(remark);
    expect(customer.address).toBe(mode === 'overwrite' ? undefined : '人民路');
    expect(list).toHaveLength(mode === 'overwrite' ? 1 : 2);
  });

  it('an import for a team matches and replaces only customers without a personal owner', async () => {
    await create(people.wangLei, { shopSignName: '王磊的' });
    const owner = { type: 'team', teamId: teams.kashgar };
    const rows = [{ shop_sign_name: '王磊的' }, { shop_sign_name: '团队的' }];
    expect((await load(people.admin, rows, { owner })).data.imported).toBe(2);
    expect((await load(people.admin, rows, { owner })).data.skipped).toBe(2);
    expect((await load(people.admin, [rows[1]!], { owner, mode: 'overwrite' })).data.imported).toBe(1);
    expect(await listed(people.chenGang)).toEqual(['团队的', '王磊的']);
    expect(await listed(people.wangLei)).toEqual(['王磊的']);
  });

  it('refuses owners out of scope, and overwriting without permission to delete', async () => {
    const rows = [{ shop_sign_name: '一号店' }];
    expect(
      (await load(people.wangLei, rows, { owner: { type: 'team', teamId: teams.kashgar } })).status,
    ).toBe(403);
    expect((await load(people.liNa, rows, { owner: { type: 'user', userId: people.wangLei } })).status).toBe(
      403,
    );
    expect((await load(people.liNa, rows, { mode: 'overwrite' })).status).toBe(403);
  });

  it('a failed or empty import in overwrite mode keeps the existing customers', async () => {
    await create(people.wangLei, {});
    company.db.sqlite.exec(`CREATE TRIGGER broken BEFORE INSERT ON customers WHEN NEW.shop_sign = '坏'
      BEGIN SELECT RAISE(ABORT, 'broken'); END`);
    const log = vi.spyOn(console, 'error').mockImplementation(() => {});
    const rows = [{ shop_sign_name: '好' }, { shop_sign_name: '坏' }];
    expect((await load(people.wangLei, rows, { mode: 'overwrite' })).status).toBe(500);
    log.mockRestore();
    company.db.sqlite.exec('DROP TRIGGER broken');
    expect(await listed(people.wangLei)).toEqual(['天山超市']);

    const nameless = await load(people.wangLei, [{ phone: '1' }], { mode: 'overwrite' });
    expect(nameless.data).toMatchObject({ imported: 0, failed: ['第 1 行：缺少门头名称'] });
    expect(await listed(people.wangLei)).toEqual(['天山超市']);
  });
});
