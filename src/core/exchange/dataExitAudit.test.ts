import { beforeEach, expect, it } from 'vitest';

import { companyForTests, eventually } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';

import { flushDataExitAudit, logDataExit } from './dataExitAudit';

const company = await companyForTests();
const LOG = 'POST /api/v1/client-data-exit/log';

const record = (count: number) =>
  ({ module: '线索客户', kind: 'export', count, entity: 'leads_export' }) as const;
const numbers = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => from + index);
const store = (from: number, to: number) =>
  storedEntries.set(
    'data_exit_audit_queue_v1',
    JSON.stringify(
      numbers(from, to).map((count) => ({ ...record(count), occurredAt: '2026-03-05T01:00:00.000Z' })),
    ),
  );
const counts = (records: { count: number }[]) => records.map(({ count }) => count);
const waiting = () => counts(JSON.parse(storedEntries.get('data_exit_audit_queue_v1') ?? '[]'));
const batches = () =>
  company.requests
    .filter(({ method, path }) => `${method} ${path}` === LOG)
    .map(({ body }) => counts((body as { records: { count: number }[] }).records));
const received = () =>
  counts(company.db.all<{ count: number }>('SELECT count FROM data_exits ORDER BY rowid'));

beforeEach(() => {
  company.requests.length = 0;
  company.db.run('DELETE FROM data_exits');
});

it('sends export records in batches of 50, oldest first, including those added meanwhile', async () => {
  store(1, 120);
  const release = company.faults.hold(LOG);
  const delivery = flushDataExitAudit();
  await eventually(() => expect(batches()).toHaveLength(1));
  await Promise.all([logDataExit(record(121)), logDataExit(record(122))]);
  release();
  await delivery;
  await flushDataExitAudit();

  expect(batches().map((batch) => batch.length)).toEqual([50, 50, 22]);
  expect(received()).toEqual(numbers(1, 122));
  expect(waiting()).toEqual([]);
});

it('queues the 500 newest export records, and loses none when it overflows while sending', async () => {
  store(1, 500);
  const release = company.faults.hold(LOG);
  const delivery = flushDataExitAudit();
  await eventually(() => expect(batches()).toHaveLength(1));
  for (const count of numbers(501, 503)) await logDataExit(record(count));
  expect(waiting()).toEqual(numbers(4, 503));
  release();
  await delivery;
  await flushDataExitAudit();
  expect(received()).toEqual(numbers(1, 503));
});

it("resends export records that the backend hasn't confirmed", async () => {
  store(1, 60);
  company.faults.answer(LOG, 200, { code: 200, data: { written: 30 } }, 1);
  await flushDataExitAudit();
  expect(batches()).toEqual([numbers(1, 50), numbers(31, 60)]);
});

it.each([
  ['no answer', () => company.faults.refuse(LOG)],
  ['an error status', () => company.faults.answer(LOG, 500, { code: 200, data: { written: 2 } })],
  ['an error code in the answer', () => company.faults.answer(LOG, 200, { code: 500, data: { written: 2 } })],
  ['an answer that confirms none', () => company.faults.answer(LOG, 200, { code: 200 })],
])('keeps all export records after %s, and retries with the next one', async (_, fail) => {
  store(1, 2);
  fail();
  await flushDataExitAudit();
  expect(waiting()).toEqual([1, 2]);
  expect(batches()).toHaveLength(1);
  company.faults.clear();
  await logDataExit(record(3));
  await flushDataExitAudit();
  expect(waiting()).toEqual([]);
  expect(received()).toEqual([1, 2, 3]);
});
