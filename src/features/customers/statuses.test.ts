import { people } from '~server/company/seed/people';
import { beforeEach, describe, expect, it } from 'vitest';

import { todayKey, todayKeyPlus } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import type { CustomerFields } from '@/records/base/types';
import { addLocalCustomer, getLocalCustomers, readLocalCustomersRaw } from '@/records/customers';

import type { FormChanges } from './form/customerFormState';
import { typedFlatPrice } from './form/formRules';
import { COMPLETE, openFormForTests, quiet } from './form/testing';
import { VisitSession } from './visits/VisitSession';

const company = await companyForTests();
beforeEach(quiet);

/**
 * A step in the form: a tapped status, typed or pasted values, or something in between: saving as a draft,
 * Android ending the app, a late answer of the backend.
 */
type Step = string | FormChanges;
const [DRAFT, END, ANSWER] = ['saved as a draft', 'app ended', 'late answer'];

const usualPrices = { peak_price: 0.3675, flat_price: 0.21, valley_price: 0.0525 };
const signedToday = {
  contract_date: todayKey(),
  contract_expiry_date: `${new Date().getFullYear() + 1}-12-31`,
  renewal_status: '今年年底要续约',
  contract_process: '全部流程办结',
};
const none = Object.fromEntries(Object.keys({ ...signedToday, ...usualPrices }).map((name) => [name, null]));

const typed = { contractDate: '2024-03-01', contractExpiryDate: '2025-02-28', ...typedFlatPrice('0.3') };
const prices = { peak_price: 0.525, flat_price: 0.3, valley_price: 0.075 };
const old = { ...none, ...prices, contract_date: '2024-03-01', contract_expiry_date: '2025-02-28' };

const prospect = { status: '有意向' };
const signed = {
  ...old,
  status: '我方已签约',
  renewal_status: '客户暂不续约',
  contract_process: '待国网全套核验',
};
const expired = { ...signed, status: '到期未续约' };
const others = {
  ...none,
  status: '竞品已签约',
  contract_date: '2025-06-01',
  contract_expiry_date: '2026-05-31',
  renewal_date: '2026-04-01',
};

const CASES: [who: string, customer: CustomerFields | null, steps: Step[], stored: CustomerFields][] = [
  ['a new customer', null, ['我方已签约'], { ...signedToday, ...usualPrices }],
  ['a new customer', null, ['我方已签约', '有意向'], none],
  ['a new customer', null, ['我方已签约', { status: '无意向' }], none],
  ['a new customer', null, ['我方已签约', typed, '到期未续约'], old],
  [
    'a new customer',
    null,
    ['我方已签约', typedFlatPrice('0.3'), '无意向', '我方已签约'],
    { ...signedToday, ...prices },
  ],
  ['a new customer', null, ['我方已签约', typedFlatPrice('0.21'), '无意向'], { ...none, ...usualPrices }],
  ['a new customer', null, ['我方已签约', DRAFT], { ...signedToday, ...usualPrices }],
  ['a new customer', null, ['我方已签约', DRAFT, '有意向'], none],
  ['a new customer', null, ['我方已签约', typed, DRAFT, '到期未续约'], old],
  ['a new customer', null, ['我方已签约', END], { ...signedToday, ...usualPrices }],
  ['a new customer', null, ['我方已签约', typed, END, '到期未续约'], old],
  ['a prospect', prospect, ['我方已签约', '有意向'], none],
  ['a prospect', prospect, ['我方已签约', typed, '到期未续约'], old],
  ['a prospect', prospect, ['我方已签约', ANSWER], { ...signedToday, ...usualPrices }],
  ['a prospect', prospect, ['我方已签约', ANSWER, '无意向'], none],
  ['a prospect', prospect, ['我方已签约', END, '无意向'], none],
  ['a prospect', prospect, ['我方已签约', DRAFT, '无意向'], none],
  ['a signed customer', signed, ['竞品已签约', '到期未续约'], signed],
  ['a signed customer', signed, ['无意向', '我方已签约'], signed],
  ['a signed customer', signed, ['竞品已签约', DRAFT, '我方已签约'], signed],
  [
    'a signed customer',
    signed,
    [typedFlatPrice('0.21'), '无意向', '我方已签约'],
    { ...signed, ...usualPrices },
  ],
  ['a customer whose contract has expired', expired, ['我方已签约'], { ...signedToday, ...prices }],
  ['a customer whose contract has expired', expired, ['我方已签约', DRAFT], { ...signedToday, ...prices }],
  ['a customer whose contract has expired', expired, ['我方已签约', '到期未续约'], expired],
  ["a competitor's customer", others, ['我方已签约'], { ...signedToday, ...usualPrices }],
  ["a competitor's customer", others, ['我方已签约', '竞品已签约'], others],
];

const ENTERED: FormChanges = {
  ...COMPLETE,
  ...{
    contactName: '张经理',
    phone: '13800138000',
    legalPersonName: '马海涛',
    legalPersonPhone: '13800138001',
  },
};
let count = 0;

async function customerForm(editId: string | undefined, steps: readonly Step[], shopSignName: string) {
  let form = openFormForTests({ editId });
  await form.session.load();
  form.fields.change({ ...ENTERED, shopSignName, phone: `1380013${8000 + count}` });
  for (const step of steps) {
    if (step === DRAFT) {
      await form.session.saveDraft();
      const draft = (await readLocalCustomersRaw()).find(
        (row) => row.isDraft && row.shop_sign_name === shopSignName,
      );
      form = openFormForTests({ editId: draft!.id });
      await form.session.load();
    } else if (step === END) {
      await form.session.interrupt();
      form = openFormForTests({ editId });
      await form.session.load();
    } else if (step === ANSWER) await form.session.refresh();
    else if (typeof step === 'string') form.session.chooseStatus(step);
    else form.fields.change(step);
  }
  await form.session.save();
  expect(form.session.current().phase, form.told.join()).toBe('saved');
}

async function visitForm(id: string, steps: readonly Step[]) {
  const screen = { alert: { showConfirm: async () => true }, back() {}, isShown: () => true };
  const open = async () => {
    const session = new VisitSession({ id }, { ...screen, reveal() {}, scrollToLegalPerson() {} });
    await session.load();
    return session;
  };
  let session = await open();
  session.fields.change({ ...ENTERED, followUpDate: todayKeyPlus(1) });
  for (const step of steps) {
    if (step === END) {
      await session.interrupt();
      session = await open();
    } else if (step === ANSWER) await session.load();
    else if (typeof step === 'string') session.chooseStatus(step);
    else session.fields.change(step);
  }
  await session.handleSave();
}

describe.each(['offline', 'network'])(
  '%s: changing the status removes what it had filled in and keeps what was typed',
  (edition) => {
    beforeEach(async () => {
      if (edition === 'network') await signInOnPhone(company, people.wangLei);
      else await setAppMode('offline');
    });

    const cases = CASES.flatMap(([who, customer, steps, stored]) => {
      const isVisited = customer && !steps.includes(DRAFT);
      const forms = isVisited ? ['customer form', 'visit form'] : ['customer form'];
      const names = steps.map((step) => (typeof step === 'string' ? step : 'typed values'));
      const title = (form: string) => `${form} of ${who}: ${names.join(', ')}`;
      return forms.map((form) => [title(form), form, customer, steps, stored] as const);
    });

    it.each(cases)('%s', async (_title, form, customer, steps, stored) => {
      const shop_sign_name = `昆仑酒店 ${++count}`;
      const { id } = customer ? await addLocalCustomer({ ...customer, shop_sign_name }) : {};
      if (form === 'visit form') await visitForm(id!, steps);
      else await customerForm(id, steps, shop_sign_name);
      const found = (await getLocalCustomers()).filter((one) => one.shop_sign_name === shop_sign_name);
      expect(found).toHaveLength(1);
      const { status: _, ...contract } = stored;
      const statuses = steps.map((step) => (typeof step === 'string' ? step : step.status));
      const status = statuses.findLast((one) => one && ![DRAFT, END, ANSWER].includes(one));
      const names = Object.keys(contract);
      expect(Object.fromEntries(names.map((name) => [name, found[0]![name] ?? null]))).toEqual(contract);
      expect(found[0]).toMatchObject({ status });
    });
  },
);
