import { withTimeout } from '@/core/lib/async';
import { showStandingNotice } from '@/ui/dialogs';

import { NETWORK_LOGIN_ROUTE } from './signOut';

/** The reason is told no later than this. */
const COUNT_MS = 1000;

let countWaiting = async (): Promise<number> => 0;

/** Names who knows how much waits to be sent. */
export const registerWaitingCount = (count: typeof countWaiting): void => void (countWaiting = count);

/** Opens the sign-in, and says there why the session is over and that nothing is lost by it. */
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
