import type { JsonEntry } from '@/core/storage/jsonEntry';
import { registerStepRunner } from '@/records/queue';

import { pendingLeads } from './pendingQueue';

/**
 * Once a lead made without network has its id of the backend, the entries of the list must name that one in `field`.
 * Answers the function that orders this for one waiting lead; `kind` is stored with its step.
 */
export function followLeadIds<Item>(
  kind: string,
  list: Pick<JsonEntry<Item[]>, 'change'>,
  field: keyof Item,
) {
  registerStepRunner(kind, async (leadId, { pendingId }) => {
    const isOfLead = (item: Item) => item[field] === pendingId;
    await list.change((items) =>
      items.some(isOfLead)
        ? items.map((item) => (isOfLead(item) ? { ...item, [field]: leadId } : item))
        : items,
    );
  });
  return (pendingId: string): Promise<unknown> =>
    pendingLeads.addStep(pendingId, { kind, key: pendingId, data: { pendingId } });
}
