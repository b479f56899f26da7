import { beforeEach, expect, it, vi } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';
import {
  addLocalCustomer,
  flushPendingCustomerOps,
  getLocalCustomer,
  getLocalVisits,
  pendingCustomers,
  saveVisit,
  updateLocalCustomer,
} from '@/records/customers';
import {
  flushPendingLeadOps,
  getLocalOutcallCustomer,
  pendingLeads,
  updateLocalOutcallCustomer,
} from '@/records/leads';

import { dropSave, readWaitingSaves, retrySave } from './waitingSaves';

const company = await companyForTests();

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await signInOnPhone(company, '13900000005');
});

it('a refused save can be read in full, retried and dropped', async () => {
  const { id } = await addLocalCustomer({ shop_sign_name: '昆仑酒店', phone: '138' });
  await company.offline();
  const visit = { visitType: '实地拜访', content: '见到老板\n月底签约' };
  const order = { customerId: id, visitId: null, visit, changes: { phone: '139', wechat: 'kl' } };
  await saveVisit(order, { name: '昆仑酒店' });
  await company.online();
  company.faults.answer(/^POST .*timeline$/, 403, { code: 403, message: '没有权限' });
  await flushPendingCustomerOps();

  const [save, ...others] = await readWaitingSaves();
  expect(others).toEqual([]);
  expect(save).toMatchObject({
    kind: '客户',
    name: '昆仑酒店',
    lines: ['实地拜访：见到老板\n月底签约', '修改：电话、微信'],
    refused: '没有权限',
  });
  expect(await getLocalCustomer(id)).toMatchObject({ phone: '138', _refused: '没有权限' });
  await expect(retrySave(save!)).rejects.toThrow('没有权限');
  expect(await readWaitingSaves()).toEqual([save]);
  company.faults.clear();
  await retrySave(save!);
  expect(await getLocalCustomer(id)).toMatchObject({ phone: '139' });

  await company.offline();
  await saveVisit(order);
  const [unnamed] = await readWaitingSaves();
  expect(unnamed!.name).toBe('昆仑酒店');
  await dropSave(unnamed!);
  await company.online();
  expect(await getLocalVisits(id)).toHaveLength(1);
});

it("a conflict with a colleague's change shows both values", async () => {
  const [me, colleague] = [company.as('13900000005'), company.as('13900000001')];
  const there = { shopSignName: '天山餐厅', contractPrice: 0.4, needsGreenPower: false };
  const customer = `/api/v1/customers/${(await me.post('/api/v1/customers', there)).data.id}`;
  const lead = `/api/v1/leads/${(await me.post('/api/v1/leads', { name: '天山餐厅', visibility: 'group' })).data.id}`;
  const idIn = (path: string) => path.split('/').at(-1)!;
  await getLocalCustomer(idIn(customer));
  await getLocalOutcallCustomer(idIn(lead));
  await company.offline();
  const typed = { phone: '13800001111', contract_date: '2026-02-06', contract_price: 0.5 };
  await updateLocalCustomer(idIn(customer), { ...typed, needs_green_power: true, department: '采购部' });
  await updateLocalOutcallCustomer(idIn(lead), { remark: '想听方案' });
  await company.online();
  const others = { contactPhone: '13800002222', contractDate: '2026-03-01', contractPrice: 0.3 };
  await colleague.put(customer, others);
  await colleague.put(lead, { remark: '联系不上' });
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  await flushPendingCustomerOps();
  await flushPendingLeadOps();
  vi.useRealTimers();
  expect((await readWaitingSaves()).map(({ lines, refused }) => [...lines, refused])).toEqual([
    [
      '修改：电话 13800001111；签约日期 2026-02-06；合同价格 0.5',
      '电话后来已改为 13800002222\n签约日期后来已改为 2026-03-01\n合同价格后来已改为 0.3',
    ],
    ['修改：备注 想听方案', '备注后来已改为 联系不上'],
  ]);
  const [, ofLead] = await readWaitingSaves();
  company.faults.answer(/^PUT .*leads/, 403, { code: 403, msg: '没有权限' }, 1);
  await expect(retrySave(ofLead!)).rejects.toThrow('没有权限');
  expect((await readWaitingSaves())[1]).toEqual({ ...ofLead, refused: '没有权限' });
  const stored = storedEntries.get('pending_customer_ops')!;
  storedEntries.set('pending_customer_ops', stored.replaceAll(/("phone":"enc:v1:)\w{4}/g, '$10000'));
  expect((await readWaitingSaves())[0]!.lines).toEqual(['修改：电话、签约日期、合同价格']);
  await pendingCustomers.drop(() => true);
  await pendingLeads.drop(() => true);
});

it('dropping a new customer also deletes it from the backend if it had arrived', async () => {
  company.faults.dropAnswer('POST /api/v1/customers', 1);
  await addLocalCustomer({ shop_sign_name: '扔掉的店' });
  const [save] = await readWaitingSaves();
  await dropSave(save!);
  await flushPendingCustomerOps();
  const { data } = await company
    .as('13900000005')
    .get(`/api/v1/customers?keyword=${encodeURIComponent('扔掉的店')}`);
  expect([save!.name, data.customers]).toEqual(['扔掉的店', []]);
});

it("leaves data that can't be decrypted out of the description of a pending save", async () => {
  await company.offline();
  const { id } = await addLocalCustomer({ shop_sign_name: '昆仑酒店', phone: '13800138000' });
  await saveVisit({
    customerId: id,
    visitId: null,
    visit: { visitType: '实地拜访', content: '初访' },
    changes: {},
  });
  const stored = storedEntries.get('pending_customer_ops')!;
  storedEntries.set('pending_customer_ops', stored.replaceAll(/enc:v1:\w{4}/g, 'enc:v1:0000'));
  expect(await readWaitingSaves()).toMatchObject([
    { name: '未命名', lines: ['新客户'] },
    { name: '未命名', lines: ['实地拜访'] },
  ]);
  await company.online();
});
