import type { Customer } from '@/records/base/types';

/** The customers and visits of some years of work, the same at every run. */

export const STATUSES = ['待跟进', '有意向', '我方已签约', '竞品已签约', '无意向', '到期未续约'];
export const COUNTIES = ['喀什市', '疏勒县', '疏附县', '叶城县', '和田市', '阿克苏市', '阿图什市'];

/** Returns the time `index` hours ago. */
export const time = (index: number) => new Date(Date.now() - index * 3_600_000).toISOString();

export const customer = (index: number): Customer => ({
  id: `local_1767225600000_${index}`,
  shop_sign_name: `${COUNTIES[index % COUNTIES.length]}第 ${index} 大酒店`,
  company_name: `${COUNTIES[index % COUNTIES.length]}第 ${index} 酒店管理有限责任公司`,
  contact_name: '买买提·艾力',
  phone: `139${String(index).padStart(8, '0')}`,
  address: `新疆${COUNTIES[index % COUNTIES.length]}解放北路 ${index} 号`,
  remark: '用电量大，年底合同到期，需要再次拜访并报价。',
  status: STATUSES[index % STATUSES.length],
  business_type: index % 2 ? '酒店' : '工厂',
  route: COUNTIES[index % COUNTIES.length],
  monthly_volume: index % 90,
  contract_expiry_date: '2026-12-31',
  renewal_date: '2026-12-01',
  created_by: '王磊',
  createdAt: time(index),
  updatedAt: time(index),
});

export const customers = (count: number): Customer[] =>
  Array.from({ length: count }, (_, index) => customer(index));

/** Returns rows for the table `visits` in `customers.db`, four per customer. */
export const visits = (customerCount: number) =>
  Array.from({ length: customerCount * 4 }, (_, index) => ({
    id: `local_visit_${index}`,
    customer_id: customer(index % customerCount).id,
    visit_date: time(index).slice(0, 10),
    visit_type: index % 2 ? '电话拜访' : '实地拜访',
    content: `第 ${index} 次：已介绍分时电价，客户要求下周给出报价单，并和老板商量。`,
    created_at: time(index),
  }));
