import { keyValue, storedEntries } from '@/platform/keyValue.node';
import { aesGcmDecrypt, fromHex } from '@/platform/crypto';
import { secureEntries } from '@/platform/secureStore.node';
import { it } from 'vitest';

import { setAppMode } from '@/core/connectionMode';
import { resetMemoryCaches } from '@/core/memoryCaches';
import {
  addLocalCustomers,
  batchDeleteLocalCustomers,
  getLocalCustomers,
  saveLocalCustomers,
  updateLocalCustomer,
} from '@/records/customers';
import { PII_FIELDS } from '@/records/piiCrypto';
import type { Customer, Visit } from '@/records/types';
import { addLocalVisit, getAllLocalVisits, getAllLocalVisitsCached, saveLocalVisits } from '@/records/visits';

import { type Figure, printFigures, timed } from './figures';

/** Customers and visits of the offline edition, with data of the size that a salesperson gathers over years. */
const VISITS_PER_CUSTOMER = 4;
const PICTURE = `data:image/jpeg;base64,${'A'.repeat(40_000)}`;

const day = (index: number) => new Date(Date.UTC(2026, 0, 1 + (index % 200))).toISOString();

const customer = (index: number): Customer => ({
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

const visit = (index: number): Visit => ({
  id: `local_visit_1767225600000_${index}`,
  customer_id: customer(Math.floor(index / VISITS_PER_CUSTOMER)).id,
  customer_name: '客户门头',
  visit_date: day(index).slice(0, 10),
  visit_type: index % 2 ? '电话拜访' : '实地拜访',
  content: '已介绍分时电价，客户要求下周给出报价单。',
  images: JSON.stringify(index % 40 ? [] : [PICTURE]),
  status: '有意向',
  created_by: '王磊',
  created_at: day(index),
});

const many = <Item>(count: number, make: (index: number) => Item) =>
  Array.from({ length: count }, (_, at) => make(at));

/** What no reader can do without: the stored text read, parsed and decrypted once. */
async function floor(): Promise<void> {
  const key = fromHex(secureEntries.get('pii_key_v1') ?? '');
  const decoder = new TextDecoder();
  for (const row of JSON.parse((await keyValue.get('local_customers')) ?? '[]') as Record<
    string,
    unknown
  >[]) {
    for (const field of PII_FIELDS) {
      const value = row[field];
      if (typeof value !== 'string' || !value.startsWith('enc:v1:')) continue;
      row[field] = decoder.decode(aesGcmDecrypt(key, fromHex(value.slice(7, 31)), fromHex(value.slice(32))));
    }
  }
}

async function measure(count: number): Promise<Figure[]> {
  await setAppMode('offline');
  const customers = many(count, customer);
  const visits = many(count * VISITS_PER_CUSTOMER, visit);
  const fill = () => saveLocalCustomers(customers);
  await fill();
  await saveLocalVisits(visits);
  const size = ((storedEntries.get('local_customers')?.length ?? 0) / 1e6).toFixed(1);
  const { id } = customers[Math.floor(count / 2)]!;

  const least = await timed(floor);
  const full = count === 5000;
  const limit = (ms: number) => (full ? ms : undefined);
  const figures: Figure[] = [
    { what: 'floor: read, parse, decrypt once', ms: least, note: `${size} MB` },
    {
      what: 'first read of the list',
      ms: await timed(() => getLocalCustomers(), 3, resetMemoryCaches),
      limit: least * 1.5,
    },
    { what: 'warm read', ms: await timed(() => getLocalCustomers()), limit: limit(20) },
    {
      what: 'one customer changed',
      ms: await timed(() => updateLocalCustomer(id, { phone: '1' })),
      limit: limit(300),
    },
    {
      what: 'one visit added',
      ms: await timed(() => addLocalVisit(id, { visitType: '实地拜访' })),
      limit: limit(300),
    },
  ];
  const countVisits = async () => {
    const found = new Map<unknown, number>();
    for (const { customer_id } of await getAllLocalVisitsCached({ force: true })) {
      found.set(customer_id, (found.get(customer_id) ?? 0) + 1);
    }
  };
  figures.push(
    { what: 'visits read and counted', ms: await timed(countVisits) },
    { what: 'the same with their pictures', ms: await timed(() => getAllLocalVisits()) },
  );
  if (!full) return figures;

  const imported = many(1000, (index) => ({ ...customer(index), shop_sign_name: `导入 ${index}` }));
  figures.push({ what: '1,000 customers imported', ms: await timed(() => addLocalCustomers(imported), 1) });
  const going = customers.slice(0, 500).map((one) => one.id);
  figures.push({
    what: '500 customers deleted with their visits',
    ms: await timed(() => batchDeleteLocalCustomers(going), 1),
    limit: 2000,
  });
  return figures;
}

it('customers and visits on the phone', async () => {
  for (const count of [1250, 2500, 5000, 10_000]) {
    printFigures(`${count} customers, ${count * VISITS_PER_CUSTOMER} visits`, await measure(count));
  }
});
