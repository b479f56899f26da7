import { RefusedError } from '@/records/base/requests';
import { getNetCustomer, pendingCustomers } from '@/records/customers';
import {
  isPendingId,
  createsRecord,
  onSent,
  type Part,
  presentId,
  registerPart,
  type SendContext,
} from '@/records/queue';

import { changePart, pendingLeads } from '../pendingQueue';
import { markOutcallDirty } from './changeMark';
import { getNetLead, updateNetLead } from './onBackend';
import { updateLeadOnPhone } from './onPhone';
import { privateLeadTest } from './privateLeads';
import type { LeadFields } from './rows';

/**
 * A converted lead stores the id of its new customer. That id is only known after the customer was saved, so
 * the change is sent along with that save.
 */
const CONVERSION_PART = 'leadConversion';

export const conversionPart = (leadId: string, time: string): Part => ({
  kind: CONVERSION_PART,
  key: leadId,
  data: { converted_at: time },
});

const conversionFields = (customerId: string, { data }: Part): LeadFields => ({
  converted_to: customerId,
  converted_at: data.converted_at as string,
});

/** Returns the conversions that haven't reached the backend yet, by lead id. */
export async function pendingConversions(): Promise<Map<string, LeadFields>> {
  const conversions = new Map<string, LeadFields>();
  for (const { id, parts, refused } of await pendingCustomers.list()) {
    for (const part of parts.filter(({ kind }) => kind === CONVERSION_PART && refused === undefined))
      conversions.set(presentId(part.key), conversionFields(presentId(id), part));
  }
  return conversions;
}

/** Returns whether the customer exists. Asks as the map does, which also includes colleagues' customers. */
async function isThere(customerId: string): Promise<boolean> {
  try {
    await getNetCustomer(customerId, { map: '1' });
    return true;
  } catch (error) {
    if (error instanceof RefusedError && error.status === 404) return false;
    throw error;
  }
}

// When the backend refuses the new customer, the list must no longer show the lead as converted.
onSent((refused) => void (refused.length > 0 && markOutcallDirty()));

registerPart(CONVERSION_PART, {
  send: sendConversion,
  onPhone: (customerId, part) => updateLeadOnPhone(part.key, conversionFields(customerId, part)),
});

async function sendConversion({ id, part, check }: SendContext): Promise<void> {
  const fields = conversionFields(id, part);
  const [creation] = await pendingLeads.listStrict((save) => save.id === part.key && createsRecord(save));
  const leadId = presentId(part.key);
  if ((await privateLeadTest())({ id: leadId })) {
    await updateLeadOnPhone(leadId, fields);
  } else if (creation) {
    // A refused lead gets the mark when it is retried.
    await pendingLeads.add([
      { ...creation, parts: [changePart(fields)], view: undefined, refused: undefined },
    ]);
  } else if (!isPendingId(leadId)) {
    const lead = await getNetLead(leadId);
    // Two colleagues may have converted the same lead: the first one's customer stays. A lead that the backend
    // no longer shows needs no mark.
    const isMarked = lead?.converted_to && lead.converted_to !== id && (await isThere(lead.converted_to));
    await check();
    if (lead && !isMarked) await updateNetLead(leadId, fields);
  }
  markOutcallDirty();
}
