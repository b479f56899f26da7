import { beforeEach, expect, it } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';
import { netListCacheEpoch } from '@/records/base/answers/networkListCache';

import {
  batchDeleteNetCustomers,
  claimNetCustomer,
  createNetCustomer,
  deleteNetCustomer,
  getNetCustomer,
  getNetPublicSeaCount,
  importNetCustomers,
  listNetCustomers,
  listNetPublicSea,
  releaseNetCustomer,
} from './networkCustomers';
import { addNetTimeline, listNetTimelines } from './timeline';

const company = await companyForTests();

beforeEach(() => signInOnPhone(company, '13900000005'));

it('omits filters that mean "all" when it requests customers', async () => {
  const { customers, total } = await listNetCustomers({
    status: '全部状态',
    region: '全部地区',
    keyword: '',
    businessType: '餐厅',
  });
  expect(total).toBeGreaterThan(0);
  expect(customers.every(({ businessType }) => businessType === '餐厅')).toBe(true);
  expect((await listNetPublicSea()).total).toBe(await getNetPublicSeaCount());
});

it.each([
  ['GET /api/v1/customers?', () => listNetCustomers(), { msg: '不用' }, '客户列表加载失败'],
  ['GET /api/v1/customers/a%2Fb', () => getNetCustomer('a/b'), {}, '客户详情加载失败'],
  ['POST /api/v1/customers', () => createNetCustomer({}), { msg: '缺少门头名称' }, '缺少门头名称'],
  ['DELETE /api/v1/customers', () => deleteNetCustomer('a'), {}, '删除客户失败（HTTP 403）'],
  [
    'POST /api/v1/customers/batch-delete',
    () => batchDeleteNetCustomers(['a']),
    {},
    '批量删除失败（HTTP 403）',
  ],
  ['POST /api/v1/customers/a/claim', () => claimNetCustomer('a'), {}, '领取失败，可能已被他人领取'],
])('reports the right error when %s is refused', async (matching, ask, body, text) => {
  company.faults.answer(matching.replace('?', ''), 403, body);
  await expect(ask()).rejects.toThrow(text);
});

it('judges timeline answers by the code in the body, not by the HTTP status', async () => {
  company.faults.answer('GET /api/v1/customer-timeline', 200, { code: 200, data: [] }, 1);
  await expect(listNetTimelines('a')).rejects.toThrow('跟进记录加载失败');
  company.faults.answer('POST /api/v1/customer-timeline', 500, { code: 0, data: { id: 't' } }, 1);
  expect(await addNetTimeline({})).toEqual({ id: 't' });
});

it('invalidates cached lists when a customer is claimed or released', async () => {
  const [{ id }] = (await listNetPublicSea()).customers as [{ id: string }];
  const epochs = [netListCacheEpoch()];
  await claimNetCustomer(id);
  epochs.push(netListCacheEpoch());
  await releaseNetCustomer(id);
  epochs.push(netListCacheEpoch());
  expect(new Set(epochs).size).toBe(3);
});

it('invalidates cached lists after a create or delete, but not if nothing was deleted', async () => {
  const epoch = netListCacheEpoch();
  expect(await batchDeleteNetCustomers(['unknown'])).toEqual({ deleted: [], failed: ['unknown'] });
  expect(await importNetCustomers([{ shop_sign_name: '导入客户' }])).toMatchObject({
    imported: 1,
    failed: [],
  });
  expect(netListCacheEpoch()).toBe(epoch);
  const { id } = await createNetCustomer({ shopSignName: '新客户' });
  await deleteNetCustomer(id);
  expect(netListCacheEpoch()).toBe(epoch + 2);
});

it('checks whether an unanswered deletion succeeded before reporting failure', async () => {
  const made: string[] = [];
  for (const shopSignName of ['一', '二', '三', '四'])
    made.push((await createNetCustomer({ shopSignName })).id!);
  const [first, second, ...others] = made;
  company.faults.refuse('DELETE', 1);
  await expect(deleteNetCustomer(first!)).rejects.toThrow('网络请求失败');
  company.faults.dropAnswer('DELETE', 1);
  await deleteNetCustomer(first!);
  // A second phone may still show the customer, and delete it again.
  await deleteNetCustomer(first!);

  const batch = 'POST /api/v1/customers/batch-delete';
  company.faults.refuse(batch, 1);
  await expect(batchDeleteNetCustomers([second!])).rejects.toThrow('网络请求失败');
  company.faults.dropAnswer(batch, 1);
  expect(await batchDeleteNetCustomers(others)).toEqual({ deleted: others, failed: [] });
  const left = (await listNetCustomers({ pageSize: 500 })).customers.map(({ id }) => id);
  expect(left.filter((id) => made.includes(id))).toEqual([second]);
});
