import { beforeEach, describe, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { keyValueFaults } from '@/platform/keyValue/index.node';
import { addLocalCustomer, addLocalCustomers, addLocalVisit } from '@/records/customers';

import { checkCustomerDuplicate, type DupCustomer, searchDuplicateCustomers } from './duplicateCheck';
import { formatDuplicateMessage } from './duplicateMessage';

const company = await companyForTests();

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

describe('in the offline edition', () => {
  beforeEach(async () => {
    await setAppMode('offline');
    await addLocalCustomers([
      {
        shop_sign_name: ' 新华超市 ',
        company_name: '新华商贸',
        legal_person_phone: '138 0013 8000',
        status: '待跟进',
      },
      { shop_sign_name: 'Metro 广场', phone: '0998-1234' },
    ]);
  });

  it('reports which fields a new customer shares with existing ones', async () => {
    const { duplicated, reasons } = await checkCustomerDuplicate({
      shopSignName: '新华超市',
      companyName: '新华',
      contactPhone: '138-0013-8000',
    });
    expect(duplicated).toBe(true);
    expect(reasons).toMatchObject([
      {
        field: 'shopSignName',
        label: '门头名称',
        value: '新华超市',
        customers: [{ companyName: '新华商贸' }],
      },
      {
        field: 'contactPhone',
        label: '手机号',
        value: '138-0013-8000',
        customers: [{ followUpStatus: '未跟进' }],
      },
    ]);
    const own = reasons[0]!.customers[0]!.id;
    expect(await checkCustomerDuplicate({ shopSignName: '新华超市', excludeCustomerId: own })).toEqual({
      duplicated: false,
      reasons: [],
    });
    expect((await checkCustomerDuplicate({ contactPhone: '1234' })).duplicated).toBe(false);
  });

  it.each([
    '+86 138-0013-8000',
    '86 13800138000',
    '008613800138000',
    '（+86）138 0013 8000',
    '１３８００１３８０００',
  ])('matches a phone number written as %s', async (written) => {
    await addLocalCustomers([
      { shop_sign_name: '甲', phone: written },
      { shop_sign_name: '乙', phone: '0997-8001380' },
    ]);
    for (const contactPhone of [written, '13800138000'])
      expect((await checkCustomerDuplicate({ contactPhone })).reasons[0]?.customers).toHaveLength(2);
    expect(await searchDuplicateCustomers(written)).toMatchObject({ total: 2, matchMode: 'number' });
    expect((await checkCustomerDuplicate({ contactPhone: '0998-8001380' })).duplicated).toBe(false);
  });

  it('finds customers by exact name or number, else by part of the name', async () => {
    expect(await searchDuplicateCustomers(' 新华商贸 ')).toMatchObject({ total: 1, matchMode: 'exact' });
    expect(await searchDuplicateCustomers('metro')).toMatchObject({ total: 1, matchMode: 'like' });
    expect(await searchDuplicateCustomers('13800138000')).toMatchObject({ total: 1, matchMode: 'number' });
    expect(await searchDuplicateCustomers('1234')).toMatchObject({ total: 0, matchMode: 'like' });
    expect(await searchDuplicateCustomers('  ')).toEqual({ list: [], total: 0, matchMode: 'empty' });
    resetMemoryCaches();
    keyValueFaults.fail = (operation, key) => operation === 'get' && key === 'local_customers';
    expect(await searchDuplicateCustomers('metro')).toMatchObject({ total: 0, failed: true });
  });

  it('marks a duplicate as followed up if it has been visited', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '天山宾馆' });
    await addLocalVisit(id, { content: '门口见面' });
    expect((await searchDuplicateCustomers('天山宾馆')).list).toMatchObject([{ followUpStatus: '已跟进' }]);
  });
});

describe('in the network edition', () => {
  beforeEach(() => signInOnPhone(company, '13900000005'));

  it('finds duplicates on the backend, including companies on the signed list', async () => {
    const { data } = await company.as('13900000005').get('/api/v1/customers?pageSize=1');
    const { shopSignName, id } = data.customers[0];
    const asked = { shopSignName, companyName: '', contactPhone: '' };
    expect((await checkCustomerDuplicate(asked)).reasons[0]?.customers.map((found) => found.id)).toContain(
      id,
    );
    expect(await searchDuplicateCustomers('昆仑百货')).toMatchObject({
      matchMode: 'like',
      list: expect.arrayContaining([expect.objectContaining({ source: 'signed_list' })]),
    });
    const { contactPhone } = data.customers[0];
    expect((await searchDuplicateCustomers(` ${contactPhone} `)).list.map((found) => found.id)).toContain(id);
  });

  it('finds a phone number with or without its country code', async () => {
    const pairs = [
      ['+86 139-0998-0001', '13909980001'],
      ['13909980002', '+8613909980002'],
    ] as const;
    for (const [stored, contactPhone] of pairs) {
      const { id } = await addLocalCustomer({ shop_sign_name: `号码${stored}`, phone: stored });
      expect(await checkCustomerDuplicate({ contactPhone })).toMatchObject({
        reasons: [{ value: contactPhone, customers: [{ id }] }],
      });
    }
  });

  it('reports duplicates even if the request for the other number format fails', async () => {
    const contactPhone = '13909980003';
    const { id } = await addLocalCustomer({ shop_sign_name: '天山宾馆', phone: contactPhone });
    const isOther = ({ body }: { body: unknown }) => JSON.stringify(body)?.includes(`86${contactPhone}`);
    company.faults.answer(isOther, 502, {}, 1);
    const { reasons } = await checkCustomerDuplicate({ contactPhone });
    expect(reasons).toMatchObject([{ customers: [{ id }] }]);
  });

  it('a failed check reports no duplicates, while a failed search says that it failed', async () => {
    company.faults.answer('POST /api/v1/customer-duplicates', 500);
    company.faults.refuse('GET /api/v1/customer-duplicates');
    expect(await checkCustomerDuplicate({ shopSignName: '新华超市' })).toEqual({
      duplicated: false,
      reasons: [],
    });
    expect(await searchDuplicateCustomers('新华超市')).toMatchObject({
      list: [],
      matchMode: 'empty',
      failed: true,
    });
  });
});

it('the warning shows the first customers of each reason and counts the rest', () => {
  const customer = {
    shopSignName: '新华超市',
    ownerName: '王磊',
    teamName: '喀什',
    groupName: '一组',
    createdByName: '李娜',
    createdAt: '2026-03-05T01:07:00Z',
    followUpDate: '2026-03-06',
    customerStatusText: '有意向',
    lastEditedAtText: '昨天',
  } as DupCustomer;
  const signed = { companyName: '新华商贸', source: 'signed_list' } as DupCustomer;
  const reason = { field: 'shopSignName', label: '门头名称', value: '新华超市' } as const;
  const result = {
    duplicated: true,
    reasons: [{ ...reason, customers: [customer, signed, signed, signed] }],
  };

  expect(formatDuplicateMessage(result, 2)).toBe(
    [
      '【门头名称重复】新华超市',
      '  1. 新华超市',
      '     归属人：王磊（喀什 / 一组）',
      '     首次录入：李娜（2026-03-05 09:07）',
      '     跟进人：—\u3000跟进日期：2026-03-06',
      '     客户状态：有意向\u3000备注：—',
      '     最后编辑：昨天',
      '  2. 新华商贸',
      '     注意：这条来自后台导入的已签客户名单，请勿重复签约',
      '     签约人：—',
      '     客户状态：已签客户名单（我们公司已签过）',
      '     备注：请勿重复签约',
      '  ……另有 2 条',
    ].join('\n'),
  );
  expect(formatDuplicateMessage({ duplicated: false, reasons: [] })).toBe('');
});
