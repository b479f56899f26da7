import { userInfo, userName } from '@/core/session/signedIn';

import { firstTruthy, lookUp, trimmedText, type Fields } from './fields';

/** Names of the people who created or changed a record: which one is stored, and what is shown for it. */

/** Texts that name nobody. */
export const BLANK_OPERATOR_NAMES: readonly string[] = [
  '',
  '未知用户',
  '未知',
  '我',
  '当前用户',
  '无',
  'null',
  'undefined',
];

/** Account names that don't name a person. They are stored, but not shown. */
export const PLACEHOLDER_OPERATOR_NAMES: readonly string[] = [
  '管理员',
  '超级管理员',
  '离线用户',
  '系统',
  'system',
  'admin',
  'super_admin',
];

/** Ids and tokens that older records contain instead of a name. */
export const OPAQUE_ID_PATTERNS: readonly RegExp[] = [
  /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i,
  /^[0-9a-f]{16,}$/i,
  /^[A-Za-z0-9_-]{24,}$/,
  /^\d{15,}$/,
];

const FALLBACK_NAME = '管理员';

/** Returns the name from the stored user record, which may also be plain text. */
function nameInUserInfo(text: string): string {
  try {
    const info = JSON.parse(text) as Fields | null;
    return trimmedText(firstTruthy(Object(info), 'display_name', 'nickname', 'username', 'phone'));
  } catch {
    return text;
  }
}

/** Returns the name to store with a record: the given one, else the signed-in user's. */
export async function resolveOperatorName(name?: unknown): Promise<string> {
  return (
    trimmedText(name) ||
    trimmedText(await userName.read()) ||
    nameInUserInfo(trimmedText(await userInfo.read())) ||
    FALLBACK_NAME
  );
}

export function normalizeOperatorName(name: unknown, fallback = FALLBACK_NAME): string {
  const text = trimmedText(name);
  return BLANK_OPERATOR_NAMES.includes(text) ? fallback : text;
}

export const isPlaceholderOperatorName = (name: unknown): boolean =>
  PLACEHOLDER_OPERATOR_NAMES.includes(trimmedText(name));

export const looksLikeOpaqueId = (text: unknown): boolean =>
  OPAQUE_ID_PATTERNS.some((pattern) => pattern.test(String(text ?? '')));

export type UserIdNames = Readonly<Record<string, string>> | ReadonlyMap<string, string>;

/**
 * Returns the name to show. An id is replaced with the user's name, or with `fallback` when `names` doesn't
 * have it.
 */
export function formatOperatorForDisplay(value: unknown, names?: UserIdNames | null, fallback = ''): string {
  const text = normalizeOperatorName(value, '');
  if (!text || isPlaceholderOperatorName(text)) return fallback;
  if (!looksLikeOpaqueId(text)) return text;
  const name = trimmedText(names instanceof Map ? names.get(text) : lookUp((names ?? {}) as Fields, text));
  return name && !looksLikeOpaqueId(name) ? name : fallback;
}

export function buildUserIdNameMap(users: readonly (object | null | undefined)[] | null | undefined) {
  const names: Record<string, string> = {};
  for (const user of users ?? []) {
    const fields = Object(user) as Fields;
    const name = firstTruthy(
      fields,
      'display_name',
      'displayName',
      'username',
      'nickname',
      'phone',
      'real_name',
      'realName',
    );
    if (fields.id && name) names[String(fields.id)] = String(name);
  }
  return names;
}
