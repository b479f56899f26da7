import { beforeEach, expect, it } from 'vitest';

import { readSpreadsheet, titlesOf, writeSpreadsheet } from '@/core/exchange/spreadsheet';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { exportToJSON, importFromJSON } from '@/features/backup/data/jsonExport';
import { takeNewPhone } from '@/features/backup/testing';
import { storedEntries } from '@/platform/keyValue/index.node';
import {
  customerColumns,
  type CustomerFieldName,
  customerFields,
  LEFT_OUT,
  namesOf,
} from '@/records/base/customerFields';
import { PII_FIELDS } from '@/records/base/piiCrypto';
import type { Customer, CustomerFields } from '@/records/base/types';
import {
  addLocalCustomer,
  getLocalCustomer,
  getLocalCustomers,
  saveVisitedCustomer,
} from '@/records/customers';
import { flushPendingCustomerOps } from '@/records/customers/onBackend/pendingQueue';
import { mergeCustomers } from '@/records/duplicates/merge';

import { customerDetailView } from './detail/detailView';
import { customerFrom, newCustomerForm } from './form/customerFormState';
import { formFromCustomer } from './form/loadedForm';
import { quiet } from './form/testing';
import { matchesCustomerKeyword } from './list/filters/filterCustomers';
import { fullSheet } from './transfer/exportSheets';
import { rowReader } from './transfer/importRows';

const company = await companyForTests();
beforeEach(quiet);

const isIn = (names: readonly string[], name: string) => names.includes(name);

/** Fields stored another way: photos as files, creator and owner by the backend. */
const OTHERWISE = ['site_photos', 'created_by', 'last_edited_by', 'owner_user_id'];

const FIELDS = customerFields.filter(([name]) => !isIn(OTHERWISE, name));
const NAMES = FIELDS.map(([name]) => name);

function valueOf(kind: string | undefined, at: number) {
  const day = new Date(Date.UTC(2027, 0, 1 + at)).toISOString().slice(0, 10);
  if (kind === 'day') return day;
  if (kind === 'time') return `09:${10 + (at % 50)}`;
  if (kind === 'flag') return true;
  return kind ? 1 + at / 8 : `〈${at}〉`;
}
const FILLED = Object.fromEntries(FIELDS.map(([name, { kind }], at) => [name, valueOf(kind, at)]));

/** A signed customer and a prospect: the form shows different fields for each. */
const SIGNED = { status: '我方已签约', visit_type: '电话拜访', pricing_mode: 'tou' };
const WANTED = { status: '有意向', visit_type: '实地拜访', pricing_mode: 'fixed' };
const ONE_PRICE = ['contract_price'];
const PRICES = FIELDS.flatMap(([name, { kind }]) =>
  kind === 'price' && !isIn(ONE_PRICE, name) ? [name] : [],
);
const NEXT = ['follow_up_date', 'follow_up_time'];
const GREEN_POWER = ['needs_green_power', 'green_power_percent'];

it.each([
  ['signed', SIGNED, [...ONE_PRICE, ...NEXT]],
  ['wanted', WANTED, [...PRICES, ...GREEN_POWER]],
])(
  'no field of a %s customer is lost in form, queue, backend, spreadsheet, backup or merge',
  async (_, choices, never) => {
    const customer: Record<string, unknown> = { ...FILLED, ...choices };
    for (const name of never) delete customer[name];
    const lost = (found: CustomerFields | null | undefined, names: readonly string[] = NAMES) =>
      names.filter((name) => String(found?.[name] || '') !== String(customer[name] || ''));
    const personal = FIELDS.filter(([name, { isPersonal }]) => isPersonal || isIn(PII_FIELDS, name));
    const readable = (...texts: string[]) => {
      const stored = [...storedEntries.values()].join();
      return [...personal.map(([name]) => String(customer[name])), ...texts].filter((text) =>
        stored.includes(text),
      );
    };

    const form = { ...newCustomerForm(), ...formFromCustomer(customer as Customer) };
    const typed = customerFrom(form);
    const declared = customerFields.flatMap(([name]) => [name, ...namesOf(name)]);
    expect
      .soft(
        Object.keys(typed).filter((name) => !declared.includes(name)),
        'not declared',
      )
      .toEqual([]);
    const inForm = NAMES.filter((name) => !isIn(LEFT_OUT.form, name));
    expect.soft(lost(typed, inForm), 'in the form').toEqual([]);

    await signInOnPhone(company, '13900000005');
    await company.offline();
    const others = Object.fromEntries(LEFT_OUT.form.map((name) => [name, customer[name]]));
    await saveVisitedCustomer(null, { ...typed, ...others }, [
      { visitType: '电话拜访', content: '〈谈了电价〉' },
    ]);
    expect.soft(readable('〈谈了电价〉'), 'readable in the queue').toEqual([]);
    expect.soft(lost((await getLocalCustomers())[0]), 'in the queue').toEqual([]);

    await company.online();
    await flushPendingCustomerOps();
    const [saved] = await getLocalCustomers();
    expect.soft(lost(saved), 'at the backend').toEqual([]);

    const [sheet] = await readSpreadsheet(await writeSpreadsheet([fullSheet([saved!])]));
    const { notes, ...row } = rowReader(titlesOf(sheet), 'workbook', '').read(sheet.rows[1]!)!;
    const columns: CustomerFieldName[] = customerColumns.map(({ name }) => name);
    expect.soft(lost({ ...row, remark: notes as string }, columns), 'in a spreadsheet').toEqual([]);

    const backup = await exportToJSON();
    await takeNewPhone();
    await importFromJSON(backup);
    expect.soft(lost(await getLocalCustomer(saved!.id)), 'in a backup').toEqual([]);
    expect.soft(readable(), 'readable on the phone').toEqual([]);

    const { id } = await addLocalCustomer({ pricing_mode: 'tou' });
    expect(await mergeCustomers(id, saved!.id)).toBe(true);
    const merged = FIELDS.filter(([, { isOfRecord }]) => !isOfRecord).map(([name]) => name);
    expect.soft(lost(await getLocalCustomer(id), merged), 'in a merge').toEqual([]);
  },
);

it('the customer page and the list search cover every field that is not explicitly excluded', () => {
  const values = Object.fromEntries(customerFields.map(([name, { kind }], at) => [name, valueOf(kind, at)]));
  const names = customerFields.map(([name]) => name);
  const holding = (name: string) => ({ id: 'a', [name]: values[name] });
  const page = (customer: Customer) => JSON.stringify(customerDetailView(customer));
  const isShown = (name: string) => page(holding(name)) !== page({ id: 'a' });
  const isFound = (name: string) =>
    matchesCustomerKeyword(holding(name), values[name] === true ? '绿电' : String(values[name]));
  const forgotten = (isThere: (name: string) => boolean, leftOut: readonly string[]) =>
    names.filter((name) => !isThere(name) && !isIn(leftOut, name));
  expect.soft(forgotten(isShown, LEFT_OUT.detail), 'on the page').toEqual([]);
  expect.soft(forgotten(isFound, LEFT_OUT.search), 'in the search').toEqual([]);
});
