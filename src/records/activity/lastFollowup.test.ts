import { beforeEach, expect, it } from 'vitest';

import { todayKey } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { addLocalCustomer } from '@/records/customers';
import { addLocalVisit } from '@/records/customers/visits';
import { saveCachedFollowup } from '@/records/leads/leadCache';
import { saveOutcallFollowups } from '@/records/leads/leadFollowups';

import { buildLastFollowupSnapshot } from './lastFollowup';

beforeEach(async () => {
  resetMemoryCaches();
  await setAppMode('offline');
});

it('updates the snapshot right after a visit or lead follow-up is saved', async () => {
  expect(await buildLastFollowupSnapshot()).toEqual({});
  const { id } = await addLocalCustomer({ shop_sign_name: '新华超市' });
  await addLocalVisit(id, { visitDate: '2026-03-04', content: '门口见面', status: '有意向' });
  await addLocalVisit(id, { visitDate: '2026-03-05', visitType: '电话拜访' });
  expect(await buildLastFollowupSnapshot()).toEqual({
    [id]: { date: '2026-03-05', note: '门口见面', status: '有意向' },
  });
  await saveCachedFollowup({ id: 'f', customer_id: id, type: '状态', content: '客户状态：无意向' });
  const contact = { contact_type: 'phone', contact_time: '2026-03-06', created_at: '2026-03-06' };
  await saveOutcallFollowups([{ ...contact, id: 'r', customer_id: id, notes: '已报价' }]);
  expect(await buildLastFollowupSnapshot()).toEqual({
    [id]: { date: todayKey(), note: '已报价', status: '无意向' },
  });
});
