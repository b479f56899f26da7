import { expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { leadColumns, leadFields } from '@/records/base/leadFields';
import type { Lead } from '@/records/base/leadTypes';
import { addLocalOutcallCustomer, readLeadList } from '@/records/leads';

import { formOf, type LeadForm, recordOf } from './form/leadForm';
import { exportCell } from './sheet/columns';

const company = await companyForTests();

/** Fields that aren't plain text: the spreadsheet writes them differently. */
const CHOSEN = {
  electricity_usage: '11-15万度电',
  usageNumber: '15',
  usagePeriod: '月',
  price_mode: '峰平谷',
  tags: ['已报价'],
} as const;

/** Fields that copy another one, or that the backend sets. */
const OTHERWISE: readonly string[] = [
  ...['customer_name', 'market_status', 'notes'],
  ...['owner_user_id', 'team_id', 'group_id', 'created_by', 'created_at', 'updated_at'],
];

it.each(['offline', 'network'] as const)(
  'no field of a lead is lost when it is stored, reopened and exported: %s',
  async (edition) => {
    await setAppMode(edition);
    if (edition === 'network') await signInOnPhone(company, '13900000005');
    const names = Object.keys(formOf(null)) as (keyof LeadForm)[];
    const typed = Object.fromEntries(names.map((name) => [name, `〈${name}〉`]));
    const form = { ...typed, ...CHOSEN } as unknown as LeadForm;
    const others = leadFields.map(([name, { kind }], at) => [name, kind ? at : `〈${name}〉`]);
    const given: Partial<Lead> = { ...Object.fromEntries(others), ...recordOf(form) };

    await addLocalOutcallCustomer(given);
    const lead = (await readLeadList()).leads.find(({ name }) => name === form.name)!;
    const kept = leadFields.flatMap(([name, { isOnlyOnBackend }]) =>
      OTHERWISE.includes(name) || (isOnlyOnBackend && edition === 'offline') ? [] : [name],
    );
    const lost = kept.filter((name) => String(lead[name]) !== String(given[name]));
    expect.soft(lost, 'not stored').toEqual([]);
    expect.soft(formOf(lead), 'not in the form again').toEqual(form);

    const row = leadColumns.map((column) => exportCell(lead, column));
    const unwritten = names.filter((name) => !(name in CHOSEN) && !row.includes(form[name] as string));
    expect.soft(unwritten, 'not exported').toEqual([]);
  },
);
