import { expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { getLocalCustomers } from '@/records/customers';
import { addLocalOutcallCustomer, getLocalOutcallCustomers } from '@/records/leads';
import { addLocalReminder, getReminders, updateLocalReminder } from '@/records/reminders/reminders';

import { exportData, filterDataByCreator, importData } from './dataCopy';

it('exports the chosen data and imports it without overwriting newer changes', async () => {
  await setAppMode('offline');
  vi.useFakeTimers({ now: Date.now() - 60_000, toFake: ['Date'] });
  await addLocalOutcallCustomer({ id: 'a', name: '甲', created_by: '王磊' });
  await addLocalOutcallCustomer({ id: 'b', name: '乙', created_by: '李娜' });
  const { id } = await addLocalReminder({
    reminder_time: '2026-03-01 09:30',
    appointment_date: '2026-03-01',
    appointment_time: '09:30',
    content: '带合同',
    status: 'pending',
    effective_status: 'active',
    calendar_sync_status: 'not_synced',
  });
  vi.useRealTimers();
  expect(await exportData(['outcall'])).toEqual({
    version: '2.0.0',
    exportTime: expect.any(String),
    outcall: expect.objectContaining({ length: 2 }),
  });
  expect(await filterDataByCreator('王磊')).toMatchObject({
    customers: [],
    outcall: [{ id: 'a' }],
    reminders: [],
  });

  const copy = await exportData(['all']);
  await updateLocalReminder(id, { content: '带合同和报价' });
  const changed = {
    ...copy,
    customers: [{ id: 'local_1', shop_sign_name: '昆仑酒店' }, { shop_sign_name: '无号' } as never],
    outcall: [
      { ...copy.outcall![0]!, name: '新', updated_at: '2099-01-01T00:00:00.000Z' },
      copy.outcall![1]!,
    ],
  };
  expect(await importData(changed, 'append')).toMatchObject({
    customers: { added: 1, skipped: 1 },
    outcall: { added: 0, skipped: 2 },
  });
  expect(await importData(changed)).toMatchObject({
    customers: { unchanged: 1 },
    outcall: { updated: 1, unchanged: 1 },
    reminders: { unchanged: 1 },
  });
  expect(await getReminders()).toMatchObject([{ content: '带合同和报价' }]);
  await importData({ outcall: [] }, 'overwrite');
  expect([await getLocalOutcallCustomers(), (await getLocalCustomers()).length]).toEqual([[], 1]);

  await setAppMode('network');
  expect(await importData(copy, 'overwrite')).toMatchObject({ outcall: { added: 0, skipped: 2 } });
});
