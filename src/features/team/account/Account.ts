import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { getNetUser } from '@/core/session/netToken';
import {
  accountStatus,
  isAdministrator,
  ownRoleLabel,
  ownScopeLabel,
  STATUS_LABELS,
} from '@/core/session/roles';

import { type AdminUserItem, ME } from '../backend/records';

/** The backend's record of who is signed in; the stored user has a part of it. */
export type UserMe = Partial<AdminUserItem> & { realName?: string | null };

interface AccountState {
  user: UserMe | null;
  counts: { customers: number; visits: number; logs: number };
  isLoading: boolean;
}

/** Every failure is silent here. */
async function dataOf<Data>(path: string): Promise<Data | undefined> {
  const answer = await apiFetch(path).catch(() => null);
  return answer?.ok ? (await readEnvelope<Data>(answer)).data : undefined;
}

const totalOf = async (path: string) =>
  (await dataOf<{ total?: number }>(`${path}?page=1&size=1`))?.total || 0;

export class Account extends Watched<AccountState> {
  private readonly loads = newestLoad();

  constructor() {
    super({ user: null, counts: { customers: 0, visits: 0, logs: 0 }, isLoading: true });
  }

  readonly load = async (): Promise<void> => {
    const isNewest = this.loads.start();
    const stored = await getNetUser();
    if (stored && !this.current().user) this.change({ user: stored });
    const answered = await dataOf<UserMe>(ME);
    if (!isNewest()) return;
    const user = answered ?? stored ?? this.current().user;
    this.change({ user });
    const [customers, visits, logs] = await Promise.all([
      totalOf('/api/v1/customers'),
      totalOf('/api/v1/customer-timeline'),
      isAdministrator(user?.role) ? totalOf('/api/v1/logs/offline-login') : 0,
    ]);
    if (isNewest()) this.change({ counts: { customers, visits, logs }, isLoading: false });
  };
}

export const accountName = (user: UserMe | null): string =>
  (user?.real_name || user?.realName || user?.display_name || user?.phone || '').trim() || '未登录';

/** The card's labels with their values; role and scope for administrators only. */
export function accountFacts(user: UserMe): [label: string, value: string][] {
  const isAdmin = isAdministrator(user.role);
  const facts = {
    手机号: user.phone || '-',
    角色: isAdmin && ownRoleLabel(user.role),
    // The stored user has none.
    状态: user.status ? STATUS_LABELS.own[accountStatus(user.status)] : '-',
    可见范围: isAdmin && ownScopeLabel(user.view_scope),
    团队: user.team_name || user.team_id || '未分配',
    小组: user.group_name || user.group_id || '未分配',
  };
  return Object.entries(facts).flatMap(([label, value]) => (value ? [[label, String(value)] as const] : []));
}
