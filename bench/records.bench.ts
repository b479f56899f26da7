import { it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { type CustomerForm, newCustomerForm } from '@/features/customers/form/customerFormState';
import { saveCustomerForm } from '@/features/customers/form/saving/saveCustomer';
import { storedEntries } from '@/platform/keyValue/index.node';
import type { Visit } from '@/records/base/types';
import {
  addLocalCustomers,
  batchDeleteLocalCustomers,
  getLocalCustomers,
  saveLocalCustomers,
  updateLocalCustomer,
} from '@/records/customers';
import {
  addLocalVisit,
  getAllLocalVisits,
  getAllLocalVisitsCached,
  invalidateVisitsCache,
  saveLocalVisits,
} from '@/records/customers/visits';

import { type Figure, median, printFigures, timed } from './figures';
import { customer, day, floor, many } from './phoneCustomers';

/** Customers and visits of the offline edition, with data of the size that a salesperson gathers over years. */

const VISITS_PER_CUSTOMER = 4;
const PICTURE = `data:image/jpeg;base64,${'A'.repeat(40_000)}`;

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

const form: CustomerForm = {
  ...newCustomerForm(),
  shopSignName: '天山酒店',
  address: '人民路 1 号',
  latitude: 39.4,
  longitude: 76.1,
  visitType: '实地拜访',
  content: '见到经理，下周送报价单。',
  syncsCalendar: false,
};

async function measure(count: number): Promise<Figure[]> {
  await setAppMode('offline');
  const customers = many(count, customer);
  const visits = many(count * VISITS_PER_CUSTOMER, visit);
  const fill = () => saveLocalCustomers(customers);
  await fill();
  await saveLocalVisits(visits);
  const size = ((storedEntries.get('local_customers')?.length ?? 0) / 1e6).toFixed(1);
  const { id } = customers[Math.floor(count / 2)]!;

  const least = median(await timed(floor));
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
    {
      what: 'a form saved with its first visit',
      ms: await timed(() =>
        saveCustomerForm({
          form,
          baseline: form,
          edited: null,
          entered: {},
          origin: {},
          operator: '王磊',
        }),
      ),
      limit: limit(300),
    },
  ];
  const countVisits = async () => {
    invalidateVisitsCache();
    const found = new Map<unknown, number>();
    for (const { customer_id } of await getAllLocalVisitsCached()) {
      found.set(customer_id, (found.get(customer_id) ?? 0) + 1);
    }
  };
  figures.push(
    { what: 'visits read and counted', ms: await timed(countVisits) },
    { what: 'the same with their pictures', ms: await timed(() => getAllLocalVisits()) },
  );

  const imported = many(1000, (index) => ({ ...customer(index), shop_sign_name: `导入 ${index}` }));
  figures.push({ what: '1,000 customers imported', ms: await timed(() => addLocalCustomers(imported), 1) });
  const going = customers.slice(0, 500).map((one) => one.id);
  figures.push({
    what: '500 customers deleted with their visits',
    ms: await timed(() => batchDeleteLocalCustomers(going), 1),
    limit: limit(2000),
  });
  return figures;
}

it('customers and visits on the phone', async () => {
  for (const count of [1250, 2500, 5000, 10_000]) {
    printFigures(`${count} customers, ${count * VISITS_PER_CUSTOMER} visits`, await measure(count));
  }
});
