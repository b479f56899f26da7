import { apiFetch } from '@/core/backend/apiClient';
import { type ApiEnvelope, isSuccess, readEnvelope } from '@/core/backend/envelope';
import { invalidateVisitsCache } from '@/records/base/answers/networkListCache';
import { patientRequestOptions, query, RefusedError, requestOptions } from '@/records/base/requests';
import type { NetTimeline } from '@/records/base/types';

import { visitCache } from './visitCache';

/** Requests for visits, which the backend stores as entries of a customer's timeline. */

const TIMELINE = '/api/v1/customer-timeline';
const timelinePath = (id: string) => `${TIMELINE}/${encodeURIComponent(id)}`;

/** Maximum number of one customer's visits in one answer. */
export const MOST_VISITS = 500;

/** The timeline reports success or failure only in the body, not by the HTTP status. */
type TimelineEnvelope<Data> = Pick<ApiEnvelope<Data>, 'code' | 'message' | 'data'>;

async function askTimeline<Data>(
  path: string,
  options: ReturnType<typeof requestOptions> | undefined,
  failure: string,
): Promise<Data | undefined> {
  const answer = await apiFetch(path, options);
  const envelope: TimelineEnvelope<Data> = await readEnvelope<Data>(answer);
  if (!isSuccess(answer, envelope, 'code0'))
    throw new RefusedError(envelope.message || failure, answer.status, envelope);
  return envelope.data;
}

export async function listNetTimelines(
  customerId: string,
  { type, limit, offset }: { type?: string; limit?: number; offset?: number } = {},
): Promise<NetTimeline[]> {
  const path = `${TIMELINE}?${query({ customer_id: customerId, type, limit, offset })}`;
  return (await askTimeline<NetTimeline[]>(path, undefined, '跟进记录加载失败')) ?? [];
}

export async function listNetTimelinesBatch(
  customerIds: readonly string[],
  { start, end }: { start?: string; end?: string } = {},
): Promise<NetTimeline[]> {
  const body = { customer_ids: customerIds, start: start || undefined, end: end || undefined };
  const path = `${TIMELINE}/batch-by-customers`;
  return (await askTimeline<NetTimeline[]>(path, requestOptions('POST', body), '跟进记录批量加载失败')) ?? [];
}

type TimelineBody = Readonly<Record<string, unknown>>;

async function writeTimeline(
  path: string,
  options: ReturnType<typeof patientRequestOptions>,
  failure: string,
): Promise<NetTimeline | undefined> {
  const remember = visitCache.expectWritten();
  try {
    const entry = await askTimeline<NetTimeline>(path, options, failure);
    if (entry?.id && entry.customerId) remember(entry);
    return entry;
  } finally {
    // The visit is about to leave the queue, and would be missing from a list that was requested before it
    // arrived.
    invalidateVisitsCache();
  }
}

export const addNetTimeline = (body: TimelineBody): Promise<NetTimeline | undefined> =>
  writeTimeline(TIMELINE, patientRequestOptions('POST', body), '添加跟进记录失败');

export const updateNetTimeline = (id: string, body: TimelineBody): Promise<NetTimeline | undefined> =>
  writeTimeline(timelinePath(id), patientRequestOptions('PUT', body), '更新跟进记录失败');

export async function deleteNetTimeline(id: string): Promise<void> {
  await askTimeline(timelinePath(id), requestOptions('DELETE'), '删除跟进记录失败');
  visitCache.noteGone([id]);
}
