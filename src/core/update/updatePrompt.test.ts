import { beforeEach, expect, it, vi } from 'vitest';

import { BASE } from '@/core/backend/apiClient';
import { todayKey } from '@/core/lib/dateKeys';
import { clearAppTransition, markAppTransition } from '@/core/session/appTransition';
import { companyForTests, eventually } from '@/core/testing';
import { packageInstaller } from '@/platform/appUpdater/index.node';
import { phone } from '@/platform/deviceInfo/index.node';
import { documentFolder, listFolder } from '@/platform/fileSystem/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';
import { linkTakers, openedLinks } from '@/platform/linking/index.node';
import { type DialogRequest, registerDialogListener } from '@/ui/dialogs';

import { checkAppUpdate } from './appUpdate';
import {
  checkAndPromptUpdateDaily,
  presentUpdateDialog,
  resumeInstallIfCached,
  scheduleDailyPrompt,
} from './updatePrompt';

const company = await companyForTests({ seed: false });

let shown: DialogRequest[] = [];
registerDialogListener((request) => shown.push(request));
const pressed = (text: string) =>
  shown
    .at(-1)
    ?.buttons?.find((button) => button.text === text)
    ?.onPress?.();
const nextDialog = (title: string) => eventually(() => expect(shown.at(-1)?.title).toBe(title));

beforeEach(() => {
  shown = [];
  company.requests.length = 0;
  company.db.run('DELETE FROM app_versions');
  company.publishVersion({ version: '2.0.0', code: 200, notes: '更快', apk: Buffer.from('apk') });
});

it('offers an optional update once a day', async () => {
  const first = checkAndPromptUpdateDaily();
  await nextDialog('发现新版本');
  expect(shown[0]).toMatchObject({ message: '有新版本 2.0.0 可下载。\n\n更新说明：\n更快', priority: 10 });
  pressed('稍后再说');
  expect(await first).toBe(false);
  expect(await checkAndPromptUpdateDaily()).toBe(false);
  expect(shown).toHaveLength(1);

  storedEntries.set('app_update_prompt_date', '2026-03-05');
  const nextDay = checkAndPromptUpdateDaily();
  await eventually(() => expect(shown).toHaveLength(2));
  shown[1]?.onDismiss?.();
  expect(await nextDay).toBe(false);
  expect(storedEntries.get('app_update_prompt_date')).toBe(todayKey());
});

it.each([false, true])('counts a displaced update dialog as postponed (forced: %s)', async (force) => {
  const answer = presentUpdateDialog({ ...(await checkAppUpdate()), force });
  shown.at(-1)?.onLost?.();
  expect(await answer).toBe('later');
});

it('checks for updates once per app run and edition, and not right after a sign-out', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  markAppTransition('logout');
  scheduleDailyPrompt('network');
  clearAppTransition();
  scheduleDailyPrompt('offline')();
  scheduleDailyPrompt('offline');
  await vi.advanceTimersByTimeAsync(3_000);
  expect(company.requests).toHaveLength(0);
  scheduleDailyPrompt('network');
  await vi.advanceTimersByTimeAsync(3_000);
  vi.useRealTimers();
  await nextDialog('发现新版本');
  expect(company.requests).toHaveLength(1);
});

it('demands a forced update every time, and again when it is dismissed', async () => {
  company.publishVersion({
    version: '',
    code: 300,
    force: true,
    browserDownload: true,
    apk: Buffer.from('apk'),
  });
  storedEntries.set('app_update_prompt_date', todayKey());
  const answer = checkAndPromptUpdateDaily();
  await nextDialog('发现新版本（强制更新）');
  expect(shown[0]).toMatchObject({
    message: '当前版本过低，必须升级到 新版本 后才能继续使用。\n\n',
    priority: 100,
    buttons: [{ text: '立即更新' }],
  });
  shown[0]?.onDismiss?.();
  await eventually(() => expect(shown).toHaveLength(2));
  expect(shown[1]?.title).toBe(shown[0]?.title);
  pressed('立即更新');
  expect(await answer).toBe(true);
  const { apkUrl } = await checkAppUpdate();
  await eventually(() => expect(openedLinks).toEqual([BASE + apkUrl]));
});

it('shows the download address when neither app nor browser can open it', async () => {
  linkTakers.takes = () => false;
  const update = { ...(await checkAppUpdate()), apkUrl: 'http://example.cn/a.apk' };
  void presentUpdateDialog(update);
  pressed('立即更新');
  await nextDialog('无法打开');
  expect(shown.at(-1)?.message).toBe('请复制链接到浏览器下载：\nhttp://example.cn/a.apk');
});

it('offers a downloaded package again, but not right after returning from the installer', async () => {
  void presentUpdateDialog(await checkAppUpdate());
  pressed('立即更新');
  await eventually(() => expect(packageInstaller.installed).toHaveLength(1));
  expect(await resumeInstallIfCached()).toBe(false);
  expect(await resumeInstallIfCached()).toBe(true);
  expect(await resumeInstallIfCached()).toBe(false);
  expect(packageInstaller.installed).toHaveLength(2);

  phone.versionName = '2.0.0';
  expect(await resumeInstallIfCached()).toBe(false);
  expect(await listFolder(documentFolder)).toEqual([]);
  expect(storedEntries.has('app_update_cached_apk_v1')).toBe(false);
});
