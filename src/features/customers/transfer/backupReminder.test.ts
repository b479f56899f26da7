import { beforeEach, expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { keyValue } from '@/platform/keyValue';
import { addLocalCustomer } from '@/records/customers';

import {
  getBackupReminder,
  getBackupReminderBrief,
  recordBackupTime,
  recordFirstDataTimeIfNeeded,
} from './backupReminder';

beforeEach(() => setAppMode('offline'));

it.each([
  [{ first: 3 }, ''],
  [{ first: 7 }, '数据备份提醒'],
  [{ first: 9, dismissed: 6 }, ''],
  [{ dismissed: 0 }, '数据备份提醒'],
  [{ first: 99, backup: 6 }, ''],
  [{ backup: 7 }, '备份提醒'],
  [{ backup: 15, dismissed: 7 }, '重要备份提醒'],
  [{ backup: 30, dismissed: -2 }, '紧急备份提醒'],
  [{ backup: 30, dismissed: 6 }, ''],
])('with %j days since these events the reminder is "%s"', async (ago, title) => {
  await addLocalCustomer({ shop_sign_name: '天山酒店' });
  const keys = {
    first: '@first_data_time',
    backup: '@last_backup_time',
    dismissed: '@backup_reminder_dismiss_time',
  };
  for (const [name, days] of Object.entries(ago)) {
    await keyValue.set(
      keys[name as keyof typeof keys],
      new Date(Date.now() - days * 86_400_000).toISOString(),
    );
  }
  expect(await getBackupReminder()).toMatchObject({ title, show: title !== '' });
});

it('shows no reminder without data, and starts counting with the first customer', async () => {
  await recordFirstDataTimeIfNeeded();
  expect([await keyValue.get('@first_data_time'), (await getBackupReminder()).show]).toEqual([null, false]);
  await addLocalCustomer({ shop_sign_name: '天山酒店' });
  await recordFirstDataTimeIfNeeded();
  expect(await getBackupReminderBrief()).toMatchObject({ show: true, text: '从未备份过数据' });
  await recordBackupTime();
  expect(await getBackupReminderBrief()).toMatchObject({ show: false, text: '上次备份：今天' });
});
