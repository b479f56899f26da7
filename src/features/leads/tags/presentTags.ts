import type { Lead } from '@/records/base/leadTypes';
import { withChosenTags } from '@/records/base/leadTags';
import { findKnownLead } from '@/records/leads';

/** Changes of a lead as it was `shown`: its tags may have been read anew since. */
export async function withPresentTags(shown: Lead, changes: Partial<Lead>): Promise<Partial<Lead>> {
  const { follow_up_tag: chosen } = changes;
  if (chosen === undefined) return changes;
  const present = (await findKnownLead(shown.id)) ?? shown;
  return { ...changes, follow_up_tag: withChosenTags(present.follow_up_tag, chosen, shown.follow_up_tag) };
}
