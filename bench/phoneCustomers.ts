import { secureGet } from '@/core/storage/secureStore';
import { aesGcmTextDecryptor, fromHex } from '@/platform/crypto';
import { keyValue } from '@/platform/keyValue';
import { PII_FIELDS } from '@/records/base/piiCrypto';
import type { Customer } from '@/records/base/types';

/** Typical customers of a salesperson in the offline edition, and the minimum cost of reading them. */
export const day = (index: number) => new Date(Date.UTC(2026, 0, 1 + (index % 200))).toISOString();

export const customer = (index: number): Customer => ({
  id: `local_1767225600000_${index}`,
  shop_sign_name: `客户门头 ${index}`,
  company_name: `喀什市第 ${index} 贸易有限公司`,
  contact_name: '买买提·艾力',
  contact_phone: `139${String(index).padStart(8, '0')}`,
  phone: `139${String(index).padStart(8, '0')}`,
  legal_person_name: '王建国',
  legal_person_phone: `138${String(index).padStart(8, '0')}`,
  address: `新疆喀什地区喀什市解放北路 ${index} 号`,
  remark: '用电量大，年底合同到期，需要再次拜访并报价。',
  status: ['待跟进', '有意向', '我方已签约'][index % 3],
  business_type: '餐厅',
  region: '喀什市',
  pricing_mode: 'tou',
  peak_price: 0.62,
  flat_price: 0.45,
  valley_price: 0.28,
  monthly_volume: index % 90,
  contract_date: '2026-01-05',
  contract_expiry_date: '2026-12-31',
  latitude: 39.47,
  longitude: 75.98,
  onsite_visit_count: 2,
  phone_visit_count: 2,
  created_by: '王磊',
  createdAt: day(index),
  updatedAt: day(index),
});

export const many = <Item>(count: number, make: (index: number) => Item) =>
  Array.from({ length: count }, (_, at) => make(at));

/** Reads, parses and decrypts the stored text once, which no implementation can avoid. */
export async function floor(): Promise<void> {
  const openText = aesGcmTextDecryptor(fromHex((await secureGet('pii_key_v1')) ?? ''));
  for (const row of JSON.parse((await keyValue.get('local_customers')) ?? '[]') as Record<
    string,
    unknown
  >[]) {
    for (const field of PII_FIELDS) {
      const value = row[field];
      if (typeof value !== 'string' || !value.startsWith('enc:v1:')) continue;
      row[field] = openText(value.slice(7, 31), value.slice(32));
    }
  }
}
