import { beforeEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { shownAlerts } from '@/platform/systemAlert/index.node';

import { saveOfflineCheckin, saveOfflineCustomer } from './offlineCache';
import { bannerFrom, OfflineStatus } from './offlineStatus';

const company = await companyForTests();
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => undefined));

async function openStatus(): Promise<OfflineStatus> {
  const status = new OfflineStatus();
  await Promise.all([status.load(), status.count()]);
  return status;
}

const textOf = (status: OfflineStatus, isOffline = false) => bannerFrom(status.current(), isOffline)?.text;

it('shows pending records until dismissed, and again when more are added', async () => {
  expect(textOf(await openStatus())).toBeUndefined();
  expect(textOf(await openStatus(), true)).toBe('离线模式');
  await saveOfflineCheckin({ id: '1' });
  const status = await openStatus();
  expect(textOf(status)).toBe('待同步 1 条数据');
  status.close();
  await vi.waitFor(() => expect(storedEntries.get('offline_status_dismissed')).toBe('true'));
  const next = await openStatus();
  expect([textOf(next), textOf(next, true)]).toEqual([undefined, undefined]);
  await saveOfflineCheckin({ id: '2' });
  await next.count();
  expect(bannerFrom(next.current(), true)).toMatchObject({ text: '离线模式', hint: '恢复网络后自动同步' });
});

it('reports the result of a manual sync', async () => {
  await setAppMode('offline');
  const press = async () => {
    await (await openStatus()).sync();
    const { title, message } = shownAlerts.at(-1)!;
    return [title, message];
  };
  await saveOfflineCustomer({ id: '1', shop_sign_name: '甲' });
  expect(await press()).toEqual(['提示', '请先登录后再同步']);

  await setAppMode('network');
  await signInOnPhone(company, '13900000005');
  expect(await press()).toEqual(['同步成功', '同步成功！已同步 1 条数据']);
  expect(await press()).toEqual(['提示', '没有待同步的数据']);

  for (const id of ['1', '2', '3', '4']) await saveOfflineCheckin({ id });
  const [title, message] = await press();
  expect(title).toBe('同步结果');
  expect(message).toMatch(/^同步完成：成功 0 条，失败 4 条\n\n错误详情：(\n打卡处理异常: .+){3}$/);

  const status = await openStatus();
  keyValueFaults.fail = (_, key) => key === 'offline_checkins';
  await status.sync();
  expect(shownAlerts.at(-1)).toMatchObject({ title: '同步失败' });
  expect(status.current().isSyncing).toBe(false);
});

it('syncs automatically without a message and waits before the next attempt', async () => {
  await signInOnPhone(company, '13900000005');
  await saveOfflineCustomer({ id: '1', shop_sign_name: '甲' });
  await saveOfflineCheckin({ id: '1' });
  const before = shownAlerts.length;
  const status = await openStatus();
  const reload = vi.fn();
  const began = Date.now();
  await status.syncSilently(reload);
  expect(reload).toHaveBeenCalledOnce();
  expect(status.current()).toMatchObject({ pending: 1, isSyncing: false, message: '' });
  expect(Date.now() - began).toBeGreaterThan(900);
  expect(shownAlerts).toHaveLength(before);
});
