import { apiFetch } from '@/core/backend/apiClient';
import { isSuccess, readEnvelope } from '@/core/backend/envelope';
import { inTurn } from '@/core/lib/async';
import { jsonList } from '@/core/storage/jsonEntry';

/** An export or backup that left the phone as a file. The backend keeps a log of them. */
export interface DataExitRecord {
  /** Chinese name of the feature that made the file. */
  module: string;
  kind: 'export' | 'backup';
  count?: number;
  fileName?: string;
  entity: string;
  occurredAt: string;
}

const MOST_KEPT = 500;
/** Number of records that the backend accepts at a time. */
const BATCH = 50;

const queue = jsonList<DataExitRecord>('data_exit_audit_queue_v1', { unreadableIsEmpty: true });

/** Number of records dropped from the front of a full queue. A running delivery must not remove them again. */
let dropped = 0;
let waiting: Promise<void> | null = null;

/** Logs an export or backup; never fails. The record stays on the phone until the backend has confirmed it. */
export async function logDataExit(record: Omit<DataExitRecord, 'occurredAt'>): Promise<void> {
  const add = (records: DataExitRecord[]) => {
    const all = [...records, { ...record, occurredAt: new Date().toISOString() }];
    const excess = Math.max(0, all.length - MOST_KEPT);
    dropped += excess;
    return all.slice(excess);
  };
  await queue.change(add).catch(() => undefined);
  void flushDataExitAudit();
}

/** Sends the pending records; never fails. One delivery runs at a time; one more can wait for new records. */
export function flushDataExitAudit(): Promise<void> {
  waiting ??= inTurn('data exit delivery', () => {
    waiting = null;
    return deliver().catch(() => undefined);
  });
  return waiting;
}

async function deliver(): Promise<void> {
  for (;;) {
    const { batch, droppedBefore } = await nextBatch();
    if (batch.length === 0) return;
    const answer = await apiFetch('/api/v1/client-data-exit/log', {
      method: 'POST',
      body: JSON.stringify({ records: batch }),
    });
    const envelope = await readEnvelope<{ written?: unknown } | null>(answer);
    if (!isSuccess(answer, envelope, 'code200')) return;
    const written = Math.min(Number(envelope.data?.written) || 0, batch.length);
    if (written <= 0) return;
    await queue.change((records) => records.slice(Math.max(0, written - (dropped - droppedBefore))));
  }
}

/** Reads through `queue.change`, so that no record is added or dropped between list and count. */
async function nextBatch(): Promise<{ batch: DataExitRecord[]; droppedBefore: number }> {
  let droppedBefore = dropped;
  const records = await queue.change((present) => {
    droppedBefore = dropped;
    return present;
  });
  return { batch: records.slice(0, BATCH), droppedBefore };
}
