import { expect, it } from 'vitest';

import type { Customer } from '@/records/base/types';

import { compareWithKnown, type ListKind } from './knownCustomers';

const HOTEL = {
  id: 'c1',
  shop_sign_name: '天缘大酒店',
  company_name: '天缘酒店有限公司',
  phone: '13800138001',
  address: '人民路1号',
  account_number: '6501080010001',
};
const { id: _, ...LINE } = HOTEL;
const COPY = { ...HOTEL, address: '滨河路2号' };
const KINDERGARTEN = { id: 'c2', shop_sign_name: '胡杨幼儿园' };
const [SHOP, OTHER] = ['1', '2'].map((id) => ({
  ...HOTEL,
  id,
  shop_sign_name: `${id}号铺`,
  company_name: '',
}));
const BRANCHES = [HOTEL, { ...HOTEL, id: 'c3', address: '滨河路2号', account_number: '' }];
const RENAMED = { ...HOTEL, field_times: { shop_sign_name: [1, 1] }, account_number: '' };

it.each<[string, ListKind, object[], object[], number]>([
  ['a list that comes again', 'list', [HOTEL], [LINE], 0],
  ['somebody whom it names twice', 'list', [HOTEL], [LINE, LINE], 0],
  [
    'a number that was corrected since',
    'list',
    [HOTEL],
    [{ ...LINE, phone: '13900139000', account_number: '' }],
    0,
  ],
  ['the company in place of the sign', 'list', [HOTEL], [{ ...LINE, shop_sign_name: '天缘酒店有限公司' }], 0],
  [
    'a sign that was written down since',
    'list',
    [RENAMED, KINDERGARTEN],
    [{ ...LINE, shop_sign_name: '天缘', company_name: '' }, KINDERGARTEN],
    0,
  ],
  [
    "the owner's next business in the house, in a list of new ones",
    'list',
    [RENAMED],
    [{ ...LINE, shop_sign_name: '天缘火锅城', company_name: '' }, KINDERGARTEN],
    2,
  ],
  [
    'a new tenant of a market where one sign was written down since',
    'list',
    [SHOP!, OTHER!, { ...RENAMED, shop_sign_name: '古丽女装', company_name: '' }],
    [SHOP!, OTHER!, { ...SHOP, id: '', shop_sign_name: '3号铺' }],
    1,
  ],
  [
    'one more of the shops in a house that the office calls alike',
    'list',
    ['1', '2'].map((id) => ({ ...SHOP, id, phone: id, account_number: '' })),
    [{ ...SHOP, id: '', phone: '3', account_number: '' }],
    1,
  ],
  [
    'the next station in a county, where the address of one is vague',
    'list',
    [{ ...SHOP, address: '泽普县' }],
    [
      { ...SHOP, address: '泽普县' },
      { ...SHOP, id: '', address: '泽普县胜利路1号', account_number: '' },
    ],
    1,
  ],
  [
    'the company, where the sign was written down, with the floor and a second number',
    'list',
    [{ ...HOTEL, shop_sign_name: '老张酒店', company_name: '' }],
    [{ shop_sign_name: '天缘有限公司', phone: '13800138001/0998-2512345', address: '喀什市人民路1号2楼' }],
    0,
  ],
  [
    'a further shop of a market with one number and one meter',
    'list',
    [SHOP!, OTHER!],
    [{ ...SHOP, id: '', shop_sign_name: '3号铺' }],
    1,
  ],
  [
    'the next well of a farmer, and a shop whose name ends like another',
    'list',
    [
      { ...SHOP, shop_sign_name: '1号机井' },
      { ...OTHER, shop_sign_name: '茶馆' },
    ],
    [
      { ...SHOP, id: '', shop_sign_name: '11号机井' },
      { ...OTHER, id: '', shop_sign_name: '旺角茶馆' },
    ],
    2,
  ],
  [
    'the next shop in the house',
    'list',
    [HOTEL],
    [{ ...LINE, shop_sign_name: '天缘餐厅', account_number: '' }],
    1,
  ],
  ['the next branch', 'list', [HOTEL], [{ ...LINE, address: '滨河路2号', account_number: '' }], 1],
  [
    'somebody else of that name in the county',
    'list',
    [{ ...KINDERGARTEN, phone: '1', address: '泽普县' }],
    [{ shop_sign_name: '胡杨幼儿园', phone: '2', address: '泽普县' }],
    1,
  ],
  ['a line that was copied for the next branch, with its meter', 'export', [HOTEL], [COPY, HOTEL], 1],
  [
    'a new branch at the end, where lines of others were deleted',
    'export',
    [...BRANCHES, KINDERGARTEN],
    [KINDERGARTEN, { ...LINE, address: '文化路3号', account_number: '' }],
    1,
  ],
  [
    'the same without the IDs',
    'export',
    BRANCHES,
    [{ ...LINE, address: '文化路3号', account_number: '' }],
    1,
  ],
  ['the same file a second time', 'export', [HOTEL, { ...COPY, id: 'c3' }], [COPY, HOTEL], 0],
  [
    'an address that was corrected, without the IDs',
    'export',
    [HOTEL],
    [{ ...LINE, address: '滨河路2号' }],
    0,
  ],
  [
    'a name alone, and its number filled in',
    'export',
    [KINDERGARTEN],
    [{ shop_sign_name: '胡杨幼儿园', phone: '2' }],
    0,
  ],
])('whom a file brings: %s', (_case, kind, customers, rows, count) => {
  const lines = rows.map((row) => ({ row: row as Customer }));
  expect(compareWithKnown(lines, customers as Customer[], kind).added).toHaveLength(count);
});
