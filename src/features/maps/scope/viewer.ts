import { getAppModeOr } from '@/core/session/connectionMode';
import { getNetUser } from '@/core/session/netToken';
import { currentUser } from '@/core/session/signedIn';
import { firstTruthy, trimmedText } from '@/records/base/fields';
import { type Membership, membershipOf } from '@/records/people/membership';

/** The user of a map. Missing values are empty texts. */
export interface MapViewer extends Membership {
  name: string;
  role: string;
  viewScope: string;
}

export const NO_VIEWER: MapViewer = { id: '', groupId: '', teamId: '', name: '', role: '', viewScope: '' };

/** Reads the signed-in user. The offline edition has none, as it has no groups or rights. Never fails. */
export async function readMapViewer(): Promise<MapViewer> {
  if ((await getAppModeOr('network')) === 'offline') return NO_VIEWER;
  const [user, rights] = await Promise.all([currentUser.read(), getNetUser()]);
  const text = (...fields: string[]) => trimmedText(firstTruthy(user ?? {}, ...fields));
  return {
    ...membershipOf(user ?? {}),
    name: text('real_name', 'display_name', 'username'),
    role: text('role'),
    viewScope: rights?.view_scope || text('view_scope', 'viewScope'),
  };
}
