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

/** The signed-in user as the backend knows them. The user stored on the phone has only some of these fields. */
export type UserMe = Partial<AdminUserItem> & { realName?: string | null };

interface AccountState {
  user: UserMe | null;
  /** Null until they are known. Only administrators get the number of sign-ins. */
  counts: Record<'customers' | 'visits' | 'logs', number | null>;
  isLoading: boolean;
}

/** Requests data. Returns undefined on any failure, without telling the user. */
async function dataOf<Data>(path: string): Promise<Data | undefined> {
  const answer = await apiFetch(path).catch(() => null);
  return answer?.ok ? (await readEnvelope<Data>(answer)).data : undefined;
}

async function totalOf(path: string): Promise<number | null> {
  const data = await dataOf<{ total?: number }>(`${path}?page=1&size=1`);
  return data ? data.total || 0 : null;
}

export class Account extends Watched<AccountState> {
  private readonly loads = newestLoad();

  constructor() {
    super({ user: null, counts: { customers: null, visits: null, logs: null }, isLoading: true });
  }

  readonly load = async (): Promise<void> => {
    const isNewest = this.loads.start();
    const stored = await getNetUser();
    if (stored && !this.current().user) this.change({ user: stored, isLoading: false });
    const answered = await dataOf<UserMe>(ME);
    if (!isNewest()) return;
    const user = answered ?? this.current().user;
    this.change({ user });
    const [customers, visits, logs] = await Promise.all([
      totalOf('/api/v1/customers'),
      totalOf('/api/v1/customer-timeline'),
      isAdministrator(user?.role) ? totalOf('/api/v1/logs/offline-login') : null,
    ]);
    if (!isNewest()) return;
    const before = this.current().counts;
    this.change({
      counts: {
        customers: customers ?? before.customers,
        visits: visits ?? before.visits,
        logs: logs ?? before.logs,
      },
      isLoading: false,
    });
  };
}

export const accountName = (user: UserMe | null): string =>
  (user?.real_name || user?.realName || user?.display_name || user?.phone || '').trim() || '未登录';

/** Returns the card's labels with their values; role and scope for administrators only. */
export function accountFacts(user: UserMe): [label: string, value: string][] {
  const isAdmin = isAdministrator(user.role);
  const facts = {
    手机号: user.phone || '-',
    角色: isAdmin && ownRoleLabel(user.role),
    // The user stored on the phone has no status.
    状态: user.status ? STATUS_LABELS.own[accountStatus(user.status)] : '-',
    可见范围: isAdmin && ownScopeLabel(user.view_scope),
    团队: user.team_name || user.team_id || '未分配',
    小组: user.group_name || user.group_id || '未分配',
  };
  return Object.entries(facts).flatMap(([label, value]) => (value ? [[label, String(value)] as const] : []));
}
