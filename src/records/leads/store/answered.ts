import { answeredRecords } from '@/records/base/answers/answeredRecords';
import type { Lead } from '@/records/base/leadTypes';

import { type LeadFields, withTwins } from './rows';

/** The backend's last answers about leads, used while it doesn't respond. */
export const answeredLeads = answeredRecords<Lead>();
/** The map also shows colleagues' leads, without their details. */
export const answeredOnMap = answeredRecords<Lead>();

const sights = [answeredLeads, answeredOnMap];

export function noteWritten(id: string, changes: LeadFields): void {
  const given = withTwins(changes);
  for (const sight of sights) sight.noteWritten(id, (lead) => ({ ...lead, ...given, id }));
}

export function noteGone(ids: readonly string[]): void {
  for (const sight of sights) sight.noteGone(ids);
}

/** Returns null when the backend hasn't sent the lead, or no longer shows it. */
export const answeredLead = (id: string): Lead | null =>
  answeredLeads.find(id) ?? answeredOnMap.find(id) ?? null;
