import { beforeEach, expect, it, vi } from 'vitest';

import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';

import {
  changeCachedCustomers,
  generateFollowupId,
  getAllCachedFollowups,
  getCachedCustomers,
  getCachedFollowups,
  readCachedFollowups,
  saveCachedCustomers,
  saveCachedFollowup,
} from './leadCache';

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

it('stores cached leads encrypted and keeps concurrent changes', async () => {
  const lead = (id: string) => ({ id, name: id, customer_name: id, phone: '13800138000' });
  await saveCachedCustomers([lead('a'), lead('b')]);
  expect(storedEntries.get('outcall_customers_cache')).not.toContain('13800138000');
  resetMemoryCaches();
  await Promise.all(
    ['a', 'b'].map((changed) =>
      changeCachedCustomers((list) =>
        list.map((one) => (one.id === changed ? { ...one, last_followup_note: '已报价' } : one)),
      ),
    ),
  );
  expect(await getCachedCustomers()).toMatchObject([
    { phone: '13800138000', last_followup_note: '已报价' },
    { phone: '13800138000', last_followup_note: '已报价' },
  ]);
});

it('replaces a follow-up that is saved again, but keeps its creation time', async () => {
  expect(generateFollowupId()).toMatch(/^followup_\d+_[0-9a-z]{7}$/);
  const followup = {
    id: 'a',
    customer_id: 7 as unknown as string,
    created_at: '2026-01-01',
    content: '初次',
  };
  await Promise.all([
    saveCachedFollowup(followup),
    saveCachedFollowup({ ...followup, id: 'b', customer_id: 'x' }),
  ]);
  const [first] = await getCachedFollowups('7');
  expect(first!.created_at).not.toBe('2026-01-01');
  const { content: _, ...rest } = first!;
  await saveCachedFollowup({ ...rest, _deleted: true });
  await saveCachedFollowup({ ...followup, id: 'c' });
  expect(await getAllCachedFollowups()).toMatchObject([
    { id: 'a', _deleted: true },
    { id: 'b' },
    { id: 'c' },
  ]);
  const ofLead = await getCachedFollowups(7);
  expect(ofLead.find(({ id }) => id === 'a')).toEqual({
    ...rest,
    _deleted: true,
    updated_at: expect.any(String),
  });
});

it('shows unreadable follow-ups as empty, but never overwrites them', async () => {
  await saveCachedFollowup({ id: 'a', customer_id: '1' });
  keyValueFaults.fail = (operation) => operation === 'get';
  expect(await getAllCachedFollowups()).toEqual([]);
  await expect(readCachedFollowups()).rejects.toThrow();
  await expect(saveCachedFollowup({ id: 'b', customer_id: '1' })).rejects.toThrow();
  keyValueFaults.fail = null;
  expect(await getAllCachedFollowups()).toHaveLength(1);
});
