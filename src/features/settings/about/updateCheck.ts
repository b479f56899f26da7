import { reasonOf } from '@/core/lib/errors';
import { checkAppUpdate, compareVersionNames, getLocalVersionName } from '@/core/update/appUpdate';
import { presentUpdateDialog } from '@/core/update/updatePrompt';
import { appVersionName } from '@/platform/deviceInfo';
import { showAlert } from '@/ui/dialogs';

/** Describes the installed version. `latest` is empty until an update check has found the latest one. */
export function versionLine(latest: string): string {
  const own = `版本 ${appVersionName() || '1.1.8'}`;
  if (!latest) return own;
  return `${own}\u3000${compareVersionNames(latest, getLocalVersionName()) > 0 ? `最新 ${latest}` : '已是最新'}`;
}

/**
 * Checks for an update and tells the user the result. When one is offered, resolves after the user's answer.
 */
export async function handleCheckUpdate(onLatest: (version: string) => void): Promise<void> {
  try {
    const result = await checkAppUpdate();
    if (!result.ok)
      return showAlert('检查失败', '网络异常或服务器不可用，请稍后重试。\n（离线状态下无法检查更新）');
    if (result.latestVersion) onLatest(result.latestVersion);
    if (!result.enabled) showAlert('提示', '当前未开放自动更新，请留意官方通知。');
    else if (result.updateAvailable) await presentUpdateDialog(result);
    else showAlert('已是最新版本', `当前版本 ${getLocalVersionName()} 已是最新版本`);
  } catch (error) {
    showAlert('检查失败', reasonOf(error));
  }
}
