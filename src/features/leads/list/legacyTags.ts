import { textEntry } from '@/core/storage/textEntry';
import { trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { updateLocalOutcallCustomers } from '@/records/leads';
import { LEGACY_TAG_AS_STATUS } from '@/records/vocabulary/vocabularies';

import { parseTags, serializeTags } from '../tags/tagText';

const marker = textEntry('outcall_migrated_tag_status_v1');

const isStatus = (word: string) => LEGACY_TAG_AS_STATUS.includes(word);

/** Returns the changes that move a status out of the lead's tags; null if there is none. */
function patchOf(lead: Lead | undefined): Partial<Lead> | null {
  const tags = parseTags(lead?.follow_up_tag);
  const tagged = tags.find(isStatus);
  if (!tagged) return null;
  const status = trimmedText(lead?.customer_status);
  const follow_up_tag = serializeTags(tags.filter((tag) => !isStatus(tag)));
  return !status || isStatus(status) ? { follow_up_tag, customer_status: tagged } : { follow_up_tag };
}

/**
 * Moves statuses out of the tags, where older versions kept them. After a full run over all leads (`areAll`) it
 * never runs again. `present` returns a lead with the changes that the user may have made meanwhile. Returns
 * the saved changes by lead ID; never fails.
 */
export async function migrateLegacyTags(
  leads: readonly Lead[],
  areAll: boolean,
  present: (id: string) => Lead | undefined,
): Promise<Map<string, Partial<Lead>>> {
  const written = new Map<string, Partial<Lead>>();
  try {
    if ((await marker.readStrict()) === '1') return written;
    const patches = new Map<string, Partial<Lead>>();
    for (const { id } of leads.filter(patchOf)) {
      const patch = patchOf(present(id));
      if (patch) patches.set(id, patch);
    }
    for (const [id, { refusal }] of await updateLocalOutcallCustomers(patches)) {
      if (!refusal) written.set(id, patches.get(id)!);
    }
    if (areAll && written.size === patches.size) await marker.write('1');
  } catch (error) {
    console.warn('[OutcallList] migrateLegacyTags skip:', error);
  }
  return written;
}
