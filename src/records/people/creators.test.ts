import { beforeEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { keyValue } from '@/platform/keyValue';
import { keyValueFaults } from '@/platform/keyValue/index.node';
import { addLocalCustomers } from '@/records/customers';
import { addLocalOutcallCustomer } from '@/records/leads';
import { saveCachedCustomers } from '@/records/leads/leadCache';
import { saveReminders } from '@/records/reminders/reminders';

import { getAllCreators } from './creators';

beforeEach(async () => {
  resetMemoryCaches();
  await setAppMode('offline');
});

it('lists each creator of a record once, plus the signed-in user', async () => {
  expect(await getAllCreators()).toEqual(['当前用户']);
  await addLocalCustomers(['王磊', 'zhang', '', '王磊', 'Li'].map((created_by) => ({ created_by })));
  await addLocalOutcallCustomer({ name: '甲', created_by: '李娜' });
  await saveCachedCustomers([
    { id: 'a', name: '', customer_name: '', phone: '', created_by: '', owner_name: '陈刚' },
  ]);
  const time = { reminder_time: '', appointment_date: '', appointment_time: '', created_at: '' };
  const state = {
    content: '',
    status: 'pending',
    effective_status: 'active',
    calendar_sync_status: 'synced',
  };
  await saveReminders([{ ...time, ...state, id: 'a', created_by: '马志强' }]);
  await keyValue.set('currentUser', JSON.stringify({ display_name: '', username: '古丽娜' }));
  await keyValue.set('local_user_name', 'Li');
  expect(await getAllCreators()).toEqual(['Li', 'zhang', '古丽娜', '李娜', '王磊', '陈刚', '马志强']);
});

it("skips a source of names that can't be read", async () => {
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {});
  keyValueFaults.fail = (_operation, key) => key === 'currentUser';
  await keyValue.set('local_user_name', '王磊');
  expect(await getAllCreators()).toEqual(['王磊']);
  expect(warning).toHaveBeenCalledOnce();
});
