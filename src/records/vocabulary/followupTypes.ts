import { lookUp, trimmedText } from '@/records/base/fields';
import type { IconName } from '@/ui/basics/Icon';
import type { ColorPair } from '@/ui/basics/theme';

/**
 * The kinds of lead follow-ups. Records contain the wording of several versions of the app or the backend's
 * codes; every function here accepts all of them.
 */
export const FOLLOWUP_TYPES = ['电话', '微信', '实地拜访', '标签', '备注', '状态', '其他'] as const;
export type FollowupType = (typeof FOLLOWUP_TYPES)[number];

/** Kinds that are a contact with the customer. The others record changes to the lead. */
export const FOLLOWUP_CHANNELS: readonly FollowupType[] = ['电话', '微信', '实地拜访', '其他'];

export const FOLLOWUP_TYPE_LABEL: Readonly<Record<FollowupType, string>> = {
  电话: '电话沟通',
  微信: '微信沟通',
  实地拜访: '实地拜访',
  标签: '操作 · 打标签',
  备注: '操作 · 写备注',
  状态: '操作 · 改状态',
  其他: '其他方式',
};

type FollowupTypeStyle = ColorPair & { icon: IconName };

export const FOLLOWUP_TYPE_STYLE: Readonly<Record<FollowupType, FollowupTypeStyle>> = {
  电话: { bg: '#dbeafe', text: '#1d4ed8', icon: 'phone' },
  微信: { bg: '#dcfce7', text: '#16a34a', icon: 'comment' },
  实地拜访: { bg: '#dcfce7', text: '#15803d', icon: 'person-walking' },
  标签: { bg: '#eff6ff', text: '#1d4ed8', icon: 'tags' },
  备注: { bg: '#fffbeb', text: '#b45309', icon: 'note-sticky' },
  状态: { bg: '#f5f3ff', text: '#6d28d9', icon: 'tag' },
  其他: { bg: '#f3f4f6', text: '#4b5563', icon: 'circle' },
};

/** Includes two kinds that only the backend creates. */
export const FOLLOWUP_SERVER_CODES: Readonly<Record<FollowupType | '合同' | '照片', string>> = {
  电话: 'phone',
  微信: 'wechat',
  实地拜访: 'visit',
  标签: 'note',
  备注: 'note',
  状态: 'status_change',
  其他: 'note',
  合同: 'contract',
  照片: 'photo',
};

export const FOLLOWUP_TYPE_ALIASES: Readonly<Record<string, FollowupType>> = {
  电话: '电话',
  电话拜访: '电话',
  电话联系: '电话',
  phone: '电话',
  call: '电话',
  微信: '微信',
  wechat: '微信',
  weixin: '微信',
  实地: '实地拜访',
  拜访: '实地拜访',
  实地拜访: '实地拜访',
  上门: '实地拜访',
  现场拜访: '实地拜访',
  visit: '实地拜访',
  onsite: '实地拜访',
  标签: '标签',
  tag: '标签',
  备注: '备注',
  note: '备注',
  notes: '备注',
  跟进: '备注',
  状态: '状态',
  状态变更: '状态',
  status: '状态',
  status_change: '状态',
  change_status: '状态',
  其他: '其他',
  other: '其他',
};

/** Patterns for longer texts; the first match applies. */
const PARTS: readonly (readonly [RegExp, FollowupType])[] = [
  [/实地|拜访|上门/, '实地拜访'],
  [/电话/, '电话'],
  [/微信/, '微信'],
  [/标签/, '标签'],
  [/备注/, '备注'],
  [/状态/, '状态'],
];

export function normalizeFollowupType(value: unknown): FollowupType {
  const text = trimmedText(value || '');
  return (
    lookUp(FOLLOWUP_TYPE_ALIASES, text) ??
    lookUp(FOLLOWUP_TYPE_ALIASES, text.toLowerCase()) ??
    PARTS.find(([part]) => part.test(text))?.[1] ??
    '其他'
  );
}

export const followupTypeLabel = (value: unknown): string =>
  FOLLOWUP_TYPE_LABEL[normalizeFollowupType(value)];

export const isFollowupChannel = (value: unknown): boolean =>
  FOLLOWUP_CHANNELS.includes(normalizeFollowupType(value));

export const getFollowupTypeStyle = (value: unknown): FollowupTypeStyle =>
  FOLLOWUP_TYPE_STYLE[normalizeFollowupType(value)];

export const toServerFollowupType = (value: unknown): string =>
  FOLLOWUP_SERVER_CODES[normalizeFollowupType(value)];

export const fromServerFollowupType = (code: unknown): FollowupType => normalizeFollowupType(code);
