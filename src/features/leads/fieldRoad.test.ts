import { expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { addLocalOutcallCustomer, readLeadList } from '@/records/leads';

import { formOf, type LeadForm, recordOf } from './form/leadForm';
import { exportCell, HEADERS } from './sheet/columns';

const company = await companyForTests();

/** No plain texts: the spreadsheet tells them in words of its own. */
const CHOSEN = {
  electricity_usage: '11-15万度电',
  usageNumber: '15',
  usagePeriod: '月',
  price_mode: '峰平谷',
  tags: ['已报价'],
} as const;

it.each(['offline', 'network'] as const)('no field of a lead is lost on its way: %s', async (edition) => {
  await setAppMode(edition);
  if (edition === 'network') await signInOnPhone(company, '13900000005');
  const names = Object.keys(formOf(null)) as (keyof LeadForm)[];
  const typed = Object.fromEntries(names.map((name, at) => [name, `〈${at}〉`]));
  const form = { ...typed, ...CHOSEN } as unknown as LeadForm;

  await addLocalOutcallCustomer(recordOf(form));
  const lead = (await readLeadList()).leads.find(({ name }) => name === form.name)!;
  expect.soft(formOf(lead), 'stored').toEqual(form);

  const row = HEADERS.map((header) => exportCell(lead, header));
  const unwritten = names.filter((name) => !(name in CHOSEN) && !row.includes(form[name] as string));
  expect.soft(unwritten, 'not exported').toEqual([]);
});
