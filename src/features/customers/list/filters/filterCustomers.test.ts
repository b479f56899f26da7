import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import type { Customer } from '@/records/base/types';
import { shownPeople } from '@/records/people/testing';

import { backendFilter } from './backendFilter';
import { type CustomerFilter, NO_FILTER } from './filter';
import { filterCustomers } from './filterCustomers';

/** A Sunday. */
const TODAY = '2026-03-15';

beforeEach(() => void vi.useFakeTimers({ now: new Date(`${TODAY}T10:00:00`) }));
afterEach(() => void vi.useRealTimers());

const visits = [{ id: 'v', customer_id: 'a', content: '要和 Boss 商量' }];
const areVisitsKnownOf = (id: string) => id !== 'unread';

/** Returns the ids of the customers that match. */
function kept(customers: Record<string, Partial<Customer>>, filter: Partial<CustomerFilter>): string {
  const list = Object.entries(customers).map(([id, fields]) => ({ id, ...fields }));
  return filterCustomers(
    list,
    { ...NO_FILTER, ...filter },
    { people: shownPeople(), visits, areVisitsKnownOf },
  )
    .map(({ id }) => id)
    .join('');
}

const at = (date: string) => ({ updated_at: `${date}T08:00:00+08:00` });

it.each<[Partial<CustomerFilter>, Record<string, Partial<Customer>>, string]>([
  [{ keyword: '  ' }, { a: {}, b: {} }, 'ab'],
  [{ keyword: ' HOTEL ' }, { a: { name: 'My Hotel' }, b: { remark: 'hotel' }, c: { wechat: 'hotel' } }, 'ab'],
  [{ keyword: '138 0013' }, { a: { phone: '13800138000' }, b: { phone: '13' } }, 'a'],
  [{ keyword: '13800138000' }, { a: { phone: '138 0013-8000' }, b: { phone: null } }, 'a'],
  [{ keyword: '+86 138 0013 8000' }, { a: { phone: '13800138000' }, b: { phone: '13' } }, 'a'],
  [{ keyword: '二楼' }, { a: { notes: '二楼' }, b: { remark: '三楼', notes: '二楼' } }, 'a'],
  [{ keyword: '0.62' }, { a: { peak_price: 0.62 }, b: { valleyPrice: '0.621' }, c: {} }, 'ab'],
  [{ keyword: '绿电' }, { a: { needs_green_power: true }, b: { needs_green_power: false } }, 'a'],
  [{ status: '有意向' }, { a: { status: '有意向' }, b: { status: '无意向' } }, 'a'],
  [{ visitCount: '0' }, { a: {}, unread: {} }, 'a'],
  [{ status: '待跟进' }, { a: {}, b: { status: '无意向' } }, 'a'],
  [{ businessType: '未分类' }, { a: {}, b: { business_type: '酒店' }, c: { businessType: '酒店' } }, 'a'],
  [
    { visitType: '电话拜访' },
    { a: { visit_type: '电话拜访' }, b: { phone_visit_count: 1 }, c: { onsite_visit_count: 1 } },
    'ab',
  ],
  [
    { time: '今日' },
    { a: at(TODAY), b: at('2026-03-14'), c: {}, d: { ...at('2026-01-01'), last_visit_at: TODAY } },
    'ad',
  ],
  [{ time: '昨天' }, { a: at(TODAY), b: at('2026-03-14'), c: at('2026-03-13') }, 'b'],
  [{ time: '本周' }, { a: at('2026-03-09'), b: at('2026-03-08') }, 'a'],
  [{ time: '上月' }, { a: at('2026-02-28'), b: at('2026-03-01'), c: at('2026-01-31') }, 'a'],
  [{ time: '上月' }, { a: { ...at(TODAY), status: '我方已签约', contract_date: '2026-02-03' } }, 'a'],
  [{ time: '自定义', customStartDate: '2026-03-01' }, { a: at('2020-01-01') }, 'a'],
  [
    { time: '自定义', customStartDate: '2026-03-01', customEndDate: '2026-03-02' },
    { a: at('2026-03-01'), b: at('2026-03-02'), c: at('2026-03-03') },
    'ab',
  ],
  [{ visitCount: '0' }, { a: {}, b: { phone_visit_count: 1 } }, 'a'],
  [
    { visitCount: '3' },
    { a: { onsite_visit_count: 2, phone_visit_count: 1 }, b: { phone_visit_count: 2 } },
    'a',
  ],
  [{ renewalStatus: '未续约' }, { a: {}, b: { renewal_status: '过期未续签' } }, 'a'],
  [{ contractProgress: '未签约' }, { a: {}, b: { contract_progress: '全部流程办结' } }, 'a'],
  [
    { contractExpiry: '30天内到期' },
    {
      a: { contract_expiry_date: TODAY },
      b: { contract_expiry_date: '2026-04-14' },
      c: { contract_expiry_date: '2026-04-15' },
      d: { contract_expiry_date: '长期' },
    },
    'ab',
  ],
  [
    { contractExpiry: '已过期' },
    { a: { contract_expiry_date: TODAY }, b: { contract_expiry_date: '2026-03-14' } },
    'b',
  ],
  [{ renewalDate: '下月续约' }, { a: { renewal_date: '2026-04-30' }, b: { renewalDate: '2026-05-01' } }, 'a'],
  [{ visitNote: 'boss' }, { a: {}, b: {} }, 'a'],
])('filters by %o', (filter, customers, names) => {
  expect(kept(customers, filter)).toBe(names);
});

it('next month after December is January', () => {
  vi.setSystemTime(new Date('2026-12-31T10:00:00'));
  expect(kept({ a: { renewal_date: '2027-01-01' } }, { renewalDate: '下月续约' })).toBe('a');
  expect(backendFilter({ ...NO_FILTER, renewalDate: '下月续约' })).toMatchObject({
    renewalDateFrom: '2027-01-01',
    renewalDateTo: '2027-01-31',
  });
});

it('sends the backend only filters that it supports', () => {
  const other = {
    businessType: '未分类',
    renewalStatus: '未续约',
    contractProgress: '未签约',
    route: '喀什市',
  };
  expect(backendFilter({ ...NO_FILTER, ...other })).toBeNull();
  expect(backendFilter({ ...NO_FILTER, contractExpiry: '已过期', status: '有意向' })).toEqual({
    status: '有意向',
    businessType: '',
    renewalStatus: '',
    contractProcess: '',
    contractExpiryTo: '2026-03-14',
  });
});
