import { apiFetch } from '@/core/backend/apiClient';
import { isSuccess, readEnvelope } from '@/core/backend/envelope';
import { getAppMode } from '@/core/session/connectionMode';
import { getNetUser, isNetSessionActive } from '@/core/session/netToken';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { type Fields, firstNonNull, firstText, trimmedText } from '@/records/base/fields';
import { isUnsentId } from '@/records/customers';

import { within } from './within';

/** The people whose records are counted. */
export interface StatsScopeInfo {
  scope: 'all' | 'own_group';
  groupId: string;
  userId: string;
  /** True when the backend didn't tell the scope and it was derived on the phone. */
  degraded: boolean;
}

/** Filters nothing, since it names no group and no user. */
export const UNKNOWN_SCOPE: StatsScopeInfo = { scope: 'own_group', groupId: '', userId: '', degraded: true };

const FRESH_MS = 60_000;
const ANSWER_MS = 4000;
const BODY_MS = 2000;

let known: { key: string; info: StatsScopeInfo; at: number } | null = null;
registerMemoryCache(() => void (known = null));

/** Forgets a scope that was derived on the phone, so that the backend is asked again. */
export function forgetDerivedScope(): void {
  if (known?.info.degraded) known = null;
}

async function askScope(): Promise<StatsScopeInfo | null> {
  const answer = await within(ANSWER_MS, apiFetch('/api/v1/settings/customer-stats-scope'), null);
  if (!answer) return null;
  const envelope = await within(BODY_MS, readEnvelope<Fields>(answer), {});
  if (!isSuccess(answer, envelope, 'code200') || !envelope.data) return null;
  const { scope, groupId, userId } = envelope.data;
  return {
    scope: scope === 'own_group' ? scope : 'all',
    groupId: trimmedText(groupId),
    userId: trimmedText(userId),
    degraded: false,
  };
}

/**
 * Returns the scope that applies to the user. Offline, a user or token left over from the network edition is
 * ignored.
 */
export async function resolveScopeInfo(): Promise<StatsScopeInfo> {
  const edition = await getAppMode().catch(() => 'offline');
  const user = edition === 'network' ? await getNetUser().catch(() => null) : null;
  const userId = trimmedText(user?.id);
  const key = `${edition}|${userId}`;
  if (known?.key === key && Date.now() - known.at < FRESH_MS) return known.info;

  const told = (await isNetSessionActive().catch(() => false)) ? await askScope() : null;
  const info = told ?? { ...UNKNOWN_SCOPE, groupId: trimmedText(user?.group_id), userId };
  known = { key, info, at: Date.now() };
  return info;
}

/**
 * Keeps the records within the scope. Those of another group are dropped even if the user owns them; those that
 * exist only on this phone count as the user's own.
 */
export function filterByScope(
  records: readonly Fields[],
  { scope, groupId, userId }: StatsScopeInfo,
): readonly Fields[] {
  if (scope === 'all' || (!groupId && !userId)) return records;
  return records.filter((record) => {
    if (isUnsentId(firstText(record, 'id'))) return true;
    const group = trimmedText(firstNonNull(record, 'groupId', 'group_id'));
    if (group) return group === groupId;
    const owner = firstNonNull(
      record,
      'ownerUserId',
      'owner_user_id',
      'createdBy',
      'created_by',
      'creator_id',
    );
    return userId !== '' && trimmedText(owner) === userId;
  });
}
