import { recordCache } from '@/records/base/answers/recordCache';
import type { Lead } from '@/records/base/leadTypes';

import { type LeadFields, withTwins } from './rows';

/** The backend's last answers about leads, used while it doesn't respond. */
export const leadRecordCache = recordCache<Lead>();
/** The map also shows colleagues' leads, without their details. */
export const mapLeadCache = recordCache<Lead>();

const caches = [leadRecordCache, mapLeadCache];

export function noteWritten(id: string, changes: LeadFields): void {
  const given = withTwins(changes);
  for (const cache of caches) cache.noteWritten(id, (lead) => ({ ...lead, ...given, id }));
}

export function noteGone(ids: readonly string[]): void {
  for (const cache of caches) cache.noteGone(ids);
}

/** Returns null when the backend hasn't sent the lead, or no longer shows it. */
export const cachedLead = (id: string): Lead | null =>
  leadRecordCache.find(id) ?? mapLeadCache.find(id) ?? null;
