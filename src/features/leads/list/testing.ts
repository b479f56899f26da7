import { afterEach, beforeEach, expect, vi } from 'vitest';

import { eventually } from '@/core/testing';
import { shownAlerts } from '@/platform/systemAlert/index.node';
import type { Lead } from '@/records/base/leadTypes';
import { addLocalOutcallCustomers } from '@/records/leads';

import { LeadList } from './LeadList';

beforeEach(() => {
  shownAlerts.length = 0;
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

const open: LeadList[] = [];

// Background work of a list must not affect the next test.
afterEach(async () => {
  for (const list of open.splice(0)) {
    list.leave();
    await list.migrating;
  }
});

/** Returns the list as it is after its screen has opened with these leads. */
export async function listWith(...leads: Partial<Lead>[]): Promise<LeadList> {
  await addLocalOutcallCustomers(leads);
  const list = new LeadList();
  open.push(list);
  await list.handleFocus();
  await eventually(() => expect(list.current().isSummaryReady).toBe(true));
  return list;
}

export const named = (list: LeadList, name: string): Lead =>
  list.current().leads.find((lead) => lead.name === name)!;

export const namesIn = (list: LeadList): string[] =>
  list
    .current()
    .matches.map(({ name }) => name)
    .sort();

/** Returns the last alert as "title / message". */
export const lastAlert = (): string => `${shownAlerts.at(-1)?.title} / ${shownAlerts.at(-1)?.message}`;

/** Presses the last button of the last alert. */
export const agree = (): void => shownAlerts.at(-1)?.buttons?.at(-1)?.onPress?.();
