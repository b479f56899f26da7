import { startBackgroundJob } from '@/core/jobs/backgroundJob';
import { delay } from '@/core/lib/async';
import { todayKey } from '@/core/lib/dateKeys';
import { isAppTransitionActive } from '@/core/session/appTransition';
import type { AppMode } from '@/core/session/connectionMode';
import { keyValue } from '@/platform/keyValue';
import { openLink } from '@/platform/linking';
import { type DialogButton, showAlert, showNotice } from '@/ui/dialogs';

import {
  checkAppUpdate,
  compareVersionNames,
  getLocalVersionName,
  resolveApkUrl,
  type UpdateCheckResult,
} from './appUpdate';
import {
  clearCachedApk,
  getCachedApkMeta,
  installCachedApk,
  isBackFromInstaller,
  startInAppUpdate,
} from './packageDownload';

/** The local day on which an optional update was last offered. */
const PROMPTED_KEY = 'app_update_prompt_date';
/** A forced update displaces the optional one, and both displace ordinary messages. */
const FORCED_PRIORITY = 100;
const OPTIONAL_PRIORITY = 10;
const FORCED_AGAIN_AFTER_MS = 250;
/** Delays that let the first screen appear before the prompt, and the app before the installer. */
const DAILY_AFTER_MS = 3_000;
const RESUME_AFTER_MS = 600;

/**
 * Offers an update. A forced one leaves no other choice; an optional one can be postponed. Also resolves to
 * "later" when another dialog replaces this one, so that no caller waits forever.
 */
export function presentUpdateDialog(update: UpdateCheckResult): Promise<'update' | 'later'> {
  const version = update.latestVersion || '新版本';
  const notes = update.notes ? `更新说明：\n${update.notes}` : '';
  return new Promise((resolve) => {
    const later = () => resolve('later');
    const accept = () => {
      void startUpdateFlow(update);
      resolve('update');
    };
    const updateNow: DialogButton = { text: '立即更新', style: 'default', onPress: accept };
    if (!update.force) {
      showAlert(
        '发现新版本',
        `有新版本 ${version} 可下载。\n\n${notes}`,
        [{ text: '稍后再说', style: 'cancel', onPress: later }, updateNow],
        { onDismiss: later, onLost: later, priority: OPTIONAL_PRIORITY },
      );
      return;
    }
    const demand = () =>
      showAlert(
        '发现新版本（强制更新）',
        `当前版本过低，必须升级到 ${version} 后才能继续使用。\n\n${notes}`,
        [updateNow],
        {
          onDismiss: () => setTimeout(demand, FORCED_AGAIN_AFTER_MS),
          onLost: later,
          priority: FORCED_PRIORITY,
        },
      );
    demand();
  });
}

async function startUpdateFlow({
  browserDownload,
  latestVersion,
  apkUrl,
  fileSize,
}: UpdateCheckResult): Promise<void> {
  const result = browserDownload ? 'fallback' : await startInAppUpdate(latestVersion, apkUrl, fileSize);
  if (result === 'fallback') await openApkUrl(apkUrl);
}

export async function openApkUrl(address: string): Promise<void> {
  const url = resolveApkUrl(address);
  if (!url) return;
  await openLink(url).catch(() => showNotice('无法打开', `请复制链接到浏览器下载：\n${url}`));
}

export const hasPromptedUpdateToday = (): Promise<boolean> =>
  keyValue.get(PROMPTED_KEY).then(
    (day) => day === todayKey(),
    () => false,
  );

/** Offers an available update, an optional one once a day. Returns whether the user accepted; never fails. */
export const checkAndPromptUpdateDaily = (): Promise<boolean> => checkAndPrompt(true);

/** Offered to features; none calls it. */
export const checkAndPromptUpdate = (): Promise<boolean> => checkAndPrompt(false);

const scheduled = new Set<AppMode>();

/**
 * Schedules the daily check for an edition's tabs: once per app start, and not right after a sign-out. The
 * returned function cancels it.
 */
export function scheduleDailyPrompt(edition: AppMode): () => void {
  if (scheduled.has(edition) || isAppTransitionActive()) return () => undefined;
  scheduled.add(edition);
  return startBackgroundJob({ firstAfterMs: DAILY_AFTER_MS }, async () => {
    if (!isAppTransitionActive()) await checkAndPromptUpdateDaily();
  });
}

async function checkAndPrompt(onceADay: boolean): Promise<boolean> {
  try {
    const update = await checkAppUpdate();
    if (!update.updateAvailable) return false;
    if (onceADay && !update.force) {
      if (await hasPromptedUpdateToday()) return false;
      await keyValue.set(PROMPTED_KEY, todayKey());
    }
    return (await presentUpdateDialog(update)) === 'update';
  } catch {
    return false;
  }
}

/**
 * Call this when the app returns to the foreground. Opens the installer for a package that was downloaded but
 * not installed, and returns whether it did. Does nothing when the user returns from the installer, which would
 * otherwise open again and again.
 */
export async function resumeInstallIfCached(): Promise<boolean> {
  try {
    if (isBackFromInstaller()) return false;
    const cached = await getCachedApkMeta();
    if (!cached?.uri || !cached.version) return false;
    if (compareVersionNames(cached.version, getLocalVersionName()) > 0) {
      return await installCachedApk(cached.version, cached.size);
    }
    await clearCachedApk();
    return false;
  } catch {
    return false;
  }
}

/** Offers a downloaded package at each return to the foreground, until the returned function is called. */
export const startInstallReminder = (): (() => void) =>
  startBackgroundJob({ onForeground: true }, async (isStopped) => {
    await delay(RESUME_AFTER_MS);
    if (!isStopped()) await resumeInstallIfCached();
  });
