import { getAppModeOr } from '@/core/session/connectionMode';
import { getNetUser } from '@/core/session/netToken';
import { currentUser } from '@/core/session/signedIn';
import { firstFilled, trimmedText } from '@/records/base/fields';
import { type Membership, membershipOf } from '@/records/people/membership';

/** Who looks at a map; what is missing is the empty text. */
export interface MapViewer extends Membership {
  name: string;
  role: string;
  viewScope: string;
}

export const NO_VIEWER: MapViewer = { id: '', groupId: '', teamId: '', name: '', role: '', viewScope: '' };

/** Nobody in the offline edition, which has no groups and no rights. Never fails. */
export async function readMapViewer(): Promise<MapViewer> {
  if ((await getAppModeOr('network')) === 'offline') return NO_VIEWER;
  const [user, rights] = await Promise.all([currentUser.read(), getNetUser()]);
  const text = (...fields: string[]) => trimmedText(firstFilled(user ?? {}, ...fields));
  return {
    ...membershipOf(user ?? {}),
    name: text('real_name', 'display_name', 'username'),
    role: text('role'),
    viewScope: rights?.view_scope || text('view_scope', 'viewScope'),
  };
}
