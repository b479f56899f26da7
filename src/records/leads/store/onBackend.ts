import { apiFetch } from '@/core/backend/apiClient';
import { isSuccess, readEnvelope } from '@/core/backend/envelope';
import { onPresentTags } from '@/records/base/leadTags';
import type { Lead, NetLead } from '@/records/base/leadTypes';
import {
  clearNetLeadsCache,
  fetchNetLeadsCached,
  netLeadsCacheKey,
} from '@/records/base/answers/networkListCache';
import { readAllPages } from '@/records/base/pages';
import {
  acceptedData,
  patientRequestOptions,
  query,
  RefusedError,
  requestOptions,
} from '@/records/base/requests';

import { normNetLead } from '../leadMapping';
import { leadRecordCache, mapLeadCache, noteGone, noteWritten } from './leadRecordCache';
import type { LeadFields } from './rows';

/** Backend requests for leads. */

export interface LeadFilters {
  /** A lead status. */
  status?: string;
  entryStatus?: string;
  region?: string;
  /** "1" for the map, which may show more than the lists. */
  map?: string;
}

const LEADS = '/api/v1/leads';
/** Number of leads on a page, large enough that a whole list takes few requests. */
const PAGE_SIZE = 500;

export const leadPath = (id: string, rest = ''): string => `${LEADS}/${encodeURIComponent(id)}${rest}`;

async function readPage(filters: LeadFilters, page: number) {
  const { status, entryStatus, region, map } = filters;
  const parameters = query({ status, entryStatus, region, map, page, pageSize: PAGE_SIZE });
  const answer = await apiFetch(`${LEADS}?${parameters}`);
  const { code, msg, data } = await readEnvelope<{ list?: NetLead[]; total?: unknown }>(answer);
  if (code !== 200) throw new RefusedError(msg || `HTTP ${answer.status}`, answer.status);
  return { items: (data?.list ?? []).map(normNetLead), total: Number(data?.total) || 0 };
}

/** Throws when any page can't be read. */
export async function readNetLeads(filters: LeadFilters = {}): Promise<Lead[]> {
  const { map, ...narrowing } = filters;
  const remember = (map ? mapLeadCache : leadRecordCache).expect();
  const leads = await readAllPages((page) => readPage(filters, page));
  remember(leads, { areAll: !Object.values(narrowing).some(Boolean) });
  return leads;
}

/** Shares its answer with all callers within a short time. Callers must not modify it. */
export const listAllNetLeads = (filters: LeadFilters): Promise<readonly Lead[]> =>
  fetchNetLeadsCached(netLeadsCacheKey({ ...filters }), () => readNetLeads(filters));

/** Returns null when the lead doesn't exist or this user may not see it. Throws on any other error. */
export async function getNetLead(id: string): Promise<Lead | null> {
  const remember = leadRecordCache.expect();
  const answer = await apiFetch(leadPath(id));
  const envelope = await readEnvelope<NetLead>(answer);
  if (isSuccess(answer, envelope, 'code200')) {
    const lead = envelope.data ? normNetLead(envelope.data) : null;
    if (lead) remember([lead]);
    return lead;
  }
  if (envelope.code !== 403 && envelope.code !== 404)
    throw new RefusedError(envelope.msg || `HTTP ${answer.status}`, answer.status);
  // The cached lists still contain it.
  if (leadRecordCache.find(id)) clearNetLeadsCache();
  noteGone([id]);
  return null;
}

/** Creates a lead, or updates it when the backend already knows its id. */
export async function postNetLead(lead: LeadFields): Promise<NetLead | undefined> {
  const remember = leadRecordCache.expectWritten();
  const answer = await apiFetch(LEADS, patientRequestOptions('POST', lead));
  const data = await acceptedData<NetLead>(answer, '新建线索失败', 'created');
  clearNetLeadsCache();
  if (data) remember(normNetLead(data));
  return data;
}

/**
 * Changes tags only by what the user has added to or removed from those in `before`, since colleagues may
 * have changed the others.
 */
async function withOthersTags(id: string, changes: LeadFields, before: LeadFields): Promise<LeadFields> {
  const present = changes.follow_up_tag === undefined ? null : await getNetLead(id);
  return present ? onPresentTags(present, changes, before) : changes;
}

export async function updateNetLead(id: string, given: LeadFields, before?: LeadFields): Promise<void> {
  const changes = before ? await withOthersTags(id, given, before) : given;
  await acceptedData(
    await apiFetch(leadPath(id), patientRequestOptions('PUT', changes)),
    '更新线索失败',
    'created',
  );
  noteWritten(id, changes);
  clearNetLeadsCache();
}

/** Deletes a lead. Succeeds even if the backend no longer knows it. */
export async function deleteNetLead(id: string): Promise<void> {
  const answer = await apiFetch(leadPath(id), requestOptions('DELETE'));
  const envelope = await readEnvelope(answer);
  if (!answer.ok && envelope.code !== 404)
    throw new RefusedError(envelope.msg || `删除失败(${answer.status})`, answer.status, envelope);
  noteGone([id]);
  clearNetLeadsCache();
}

/** Returns the ids of the leads that were deleted. */
export async function deleteNetLeads(ids: readonly string[]): Promise<string[]> {
  const answer = await apiFetch(`${LEADS}/batch-delete`, requestOptions('POST', { ids }));
  const { msg, data } = await readEnvelope<{ ids?: unknown[] }>(answer);
  if (!answer.ok) throw new RefusedError(msg || `批量删除失败(${answer.status})`, answer.status);
  clearNetLeadsCache();
  const deleted = (data?.ids ?? ids).map(String);
  noteGone(deleted);
  return deleted;
}
