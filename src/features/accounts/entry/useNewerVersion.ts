import { useFirstRead } from '@/core/lib/useFirstRead';
import { checkAppUpdate, type UpdateCheckResult } from '@/core/update/appUpdate';

/** What the sign-in screens show about a newer version of the app. Missing texts are empty strings. */
export interface NewerVersion {
  latest: string;
  /** For optional updates only. A forced one is required when the user signs in. */
  tip: string;
  link: string;
}

const NONE: NewerVersion = { latest: '', tip: '', link: '' };

function noticeOf({
  ok,
  updateAvailable,
  force,
  latestVersion,
  notes,
  apkUrl,
}: UpdateCheckResult): NewerVersion {
  if (!ok) return NONE;
  if (!updateAvailable || force) return { ...NONE, latest: latestVersion };
  const tip = `发现新版本 ${latestVersion}${notes ? `：${notes}` : ''}`;
  return { latest: latestVersion, tip, link: apkUrl };
}

export const useNewerVersion = (): NewerVersion =>
  useFirstRead(async () => noticeOf(await checkAppUpdate()), NONE);
