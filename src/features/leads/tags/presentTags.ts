import type { Lead } from '@/records/base/leadTypes';
import { onPresentTags } from '@/records/base/leadTags';
import { findKnownLead } from '@/records/leads';

/**
 * Returns `changes`, with the tag changes applied to the lead's current tags: these may have changed since
 * `shown` was read.
 */
export async function withPresentTags(shown: Lead, changes: Partial<Lead>): Promise<Partial<Lead>> {
  if (changes.follow_up_tag === undefined) return changes;
  return onPresentTags((await findKnownLead(shown.id)) ?? shown, changes, shown);
}
