import { isForceChangePassword } from '@/core/session/forcePassword';
import { getNetUser, isNetLoggedIn } from '@/core/session/netToken';
import { isAdministrator } from '@/core/session/roles';

const PASSWORD_ROUTE = '/network/change-password';
const NAME_ROUTE = '/network/realname';

/** Returns the route that the user has to visit before a page of the network edition may be shown, or null. */
export async function networkDetour(path: string): Promise<string | null> {
  try {
    if (!(await isNetLoggedIn())) return '/network-login';
    if (path === PASSWORD_ROUTE) return null;
    if (await isForceChangePassword()) return PASSWORD_ROUTE;
    const user = await getNetUser();
    const needsName = user !== null && !user.realName && !isAdministrator(user.role);
    return needsName && path !== NAME_ROUTE ? NAME_ROUTE : null;
  } catch {
    return '/network-login';
  }
}
