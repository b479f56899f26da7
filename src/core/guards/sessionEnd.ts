import { withTimeout } from '@/core/lib/async';
import { showStandingNotice } from '@/ui/dialogs';

import { NETWORK_LOGIN_ROUTE } from './signOut';

/** How long the message waits for the number of pending uploads. */
const COUNT_MS = 1000;

let countWaiting = async (): Promise<number> => 0;

/** Sets the function that counts what hasn't been uploaded yet. */
export const registerWaitingCount = (count: typeof countWaiting): void => void (countWaiting = count);

/** Opens the sign-in screen and tells why the session has ended, and that pending uploads are kept. */
export async function tellSessionEnd(
  title: string,
  message: string,
  openRoute: (path: string) => void,
): Promise<void> {
  openRoute(NETWORK_LOGIN_ROUTE);
  const waiting = await withTimeout(countWaiting(), COUNT_MS, 'no answer in time').catch(() => 0);
  const line = '未上传的内容已保存在手机上，重新登录后继续上传。';
  showStandingNotice(title, waiting > 0 ? `${message}\n${line}` : message);
}
