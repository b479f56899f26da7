import type { NetUser } from '@/core/session/netToken';
import { currentUser, type CurrentUser, userName, userPhone, userRole } from '@/core/session/signedIn';
import { textEntry } from '@/core/storage/textEntry';

/** The data of the profile card, which is also stored as the signed-in user's display record. */
export type ProfileRecord = Partial<CurrentUser> & {
  nickname: string;
  display_name: string;
  role: string;
  is_first_login: false;
  created_at: string;
};

export interface Identity {
  record: ProfileRecord | null;
  needsName: boolean;
}

const NO_NAME = '未设置用户名';

/** The network edition's last known name for its user. */
const lastName = textEntry('display_name_cache');
/**
 * The phone number that this name belongs to. Both remain after signing out, and the next user must not be
 * shown under that name.
 */
const lastNamePhone = textEntry('display_name_cache_phone');

async function keepName(name: string, phone: string): Promise<void> {
  await lastName.write(name);
  await lastNamePhone.write(phone);
}

async function keptNameOf(phone: unknown): Promise<string> {
  const owner = await lastNamePhone.read();
  return !owner || owner === phone ? lastName.read() : '';
}

/** Tells whether this is the user's own name. "离线用户" and the phone number only stand in for one. */
export const isOwnName = (name: unknown, phone: unknown): name is string =>
  typeof name === 'string' && name !== '' && name !== '离线用户' && name !== phone;

const recordOf = (name: string, role: string, fields: Partial<CurrentUser>): ProfileRecord => ({
  avatar_url: null,
  ...fields,
  nickname: name,
  display_name: name,
  role,
  is_first_login: false,
  created_at: new Date().toISOString(),
});

const accountOf = (user: Partial<CurrentUser>): Partial<CurrentUser> => ({
  id: user.id,
  phone: user.phone,
  real_name: user.real_name ?? null,
  avatar_url: user.avatar_url || null,
  team_id: user.team_id ?? null,
  group_id: user.group_id ?? null,
  team_name: user.team_name ?? null,
  group_name: user.group_name ?? null,
});

export async function networkIdentity(user: NetUser): Promise<Identity> {
  const own = user.nickname || user.realName || '';
  if (own) void keepName(own, user.phone).catch(() => undefined);
  const name = own || (await keptNameOf(user.phone)) || user.phone || NO_NAME;
  const account = accountOf({ ...user, real_name: user.realName, avatar_url: null });
  return { record: recordOf(name, user.role, account), needsName: !own };
}

/** Returns the user from the data that sign-ins stored on the phone. */
export async function storedIdentity(): Promise<Identity> {
  const [user, name, role, phone] = await Promise.all([
    currentUser.readStrict(),
    userName.readStrict(),
    userRole.readStrict(),
    userPhone.readStrict(),
  ]);
  const needsName = !isOwnName(name, user ? user.phone : phone);
  if (user) {
    const older = user.display_name === user.phone ? '' : user.display_name;
    const shown = needsName ? older || (await keptNameOf(user.phone)) || NO_NAME : name;
    return { record: recordOf(shown, role || user.role || 'user', accountOf(user)), needsName };
  }
  if (!name && !phone) return { record: null, needsName: false };
  return {
    record: recordOf(needsName ? NO_NAME : name, role || 'user', { id: 'offline_user', phone }),
    needsName,
  };
}

export const membershipLine = ({ team_name, group_name }: ProfileRecord): string =>
  [team_name && `团队：${team_name}`, group_name && `小组：${group_name}`].filter(Boolean).join(' · ');
