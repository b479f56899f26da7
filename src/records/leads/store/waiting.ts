import type { Lead } from '@/records/base/leadTypes';
import { pendingCustomers } from '@/records/customers';
import { isPendingId, presentId, registerStepRunner } from '@/records/queue';

import { pendingLeads } from '../pendingQueue';
import type { LeadFields } from './rows';

/** What waits to be sent for leads. To the user it is saved, so readers lay it over what the backend answers. */

/** A lead made into a customer names that customer, which may itself wait for its id. */
const CONVERSION_STEP = 'leadConversion';

/** Keeps the conversion for later when its customer is still to be made; answers what is to be changed now. */
export async function deferConversion(leadId: string, changes: LeadFields): Promise<LeadFields> {
  const { converted_to, converted_at, ...rest } = changes;
  if (!converted_to || !isPendingId(presentId(converted_to))) {
    return converted_to ? { ...changes, converted_to: presentId(converted_to) } : changes;
  }
  const step = { kind: CONVERSION_STEP, key: leadId, data: { converted_at } };
  if (await pendingCustomers.addStep(converted_to, step)) return rest;
  return { ...changes, converted_to: presentId(converted_to) };
}

export function registerConversion(convert: (leadId: string, changes: LeadFields) => Promise<void>): void {
  registerStepRunner(CONVERSION_STEP, (customerId, { converted_at }, { key }) =>
    convert(key, { converted_to: customerId, converted_at: converted_at as string }),
  );
}

async function waitingChanges(): Promise<Map<string, LeadFields>> {
  const changes = new Map<string, LeadFields>();
  const add = (id: string, more: LeadFields) => changes.set(id, { ...changes.get(id), ...more });
  for (const { id, payload } of await pendingLeads.list(({ op }) => op === 'update')) add(id, payload);
  const isConversion = ({ kind }: { kind: string }) => kind === CONVERSION_STEP;
  for (const { id, steps = [] } of await pendingCustomers.list(
    (op) => op.steps?.some(isConversion) ?? false,
  )) {
    for (const { key, data } of steps.filter(isConversion)) {
      add(presentId(key), { converted_to: id, converted_at: data.converted_at as string });
    }
  }
  return changes;
}

/** Copies, which callers may change. */
export async function asSaved(leads: readonly Lead[]): Promise<Lead[]> {
  const waiting = await waitingChanges();
  return leads.map((lead) => {
    const changes = waiting.get(lead.id);
    return changes ? { ...lead, ...changes, id: lead.id, _pendingSync: true } : { ...lead };
  });
}
