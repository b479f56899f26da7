import { lookUp } from '@/records/base/fields';
import { timeOf } from '@/records/base/times';
import type { IconName } from '@/ui/basics/Icon';
import { fixed } from '@/ui/basics/theme';

import type { LocalMessage } from './messageStore';

/** Icons, colours and texts for each kind of message. */
interface Look {
  icon: IconName;
  color: string;
}

const SYSTEM_ROW = { icon: 'bell', color: '#6b7280', tint: '#f3f4f6' } as const;
const ROW_LOOKS: Record<string, Look & { tint: string }> = {
  approval: { icon: 'file-signature', color: '#722ed1', tint: '#f3e8ff' },
  appointment: { icon: 'calendar-check', color: '#f59e0b', tint: '#fff7e6' },
  reminder: { icon: 'clock-rotate-left', color: '#0ea5e9', tint: '#e0f2fe' },
  contract: { icon: 'file-contract', color: '#dc2626', tint: '#fee2e2' },
  followup: { icon: 'comment-dots', color: '#16a34a', tint: '#dcfce7' },
};

const SYSTEM_DETAIL = { label: '系统', icon: 'gear', color: '#6B7280' } as const;
const DETAIL_LOOKS: Record<string, Look & { label: string }> = {
  contract: { label: '合同预警', icon: 'file-contract', color: '#EF4444' },
  reminder: { label: '提醒', icon: 'bell', color: '#F59E0B' },
  followup: { label: '跟进', icon: 'comments', color: fixed.blue },
};

export const rowLookOf = (type: string) => lookUp(ROW_LOOKS, type) ?? SYSTEM_ROW;
export const detailLookOf = (type: string) => lookUp(DETAIL_LOOKS, type) ?? SYSTEM_DETAIL;

/** Formats the time of a message as "3分钟前", and from a week on as "3/5". */
export function formatTime(createdAt: string, now = Date.now()): string {
  const time = timeOf(createdAt);
  if (Number.isNaN(time)) return '';
  const minutes = Math.floor((now - time) / 60_000);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (minutes < 1) return '刚刚';
  if (minutes < 60) return `${minutes}分钟前`;
  if (hours < 24) return `${hours}小时前`;
  if (days < 7) return `${days}天前`;
  const date = new Date(time);
  return `${date.getMonth() + 1}/${date.getDate()}`;
}

const OTHER_PART = '到期/系统通知';
const SUMMARY_PARTS: Record<string, readonly string[]> = {
  '预约/跟进提醒': ['appointment', 'reminder', 'followup'],
  [OTHER_PART]: [],
  审批通知: ['approval'],
};

/** Describes the unread messages: their total, then the number of each kind, whatever tab is open. */
export function unreadSummary(unread: number, rows: readonly LocalMessage[]): string {
  const counts = new Map(Object.keys(SUMMARY_PARTS).map((label) => [label, 0]));
  for (const { type } of rows) {
    const [label] = Object.entries(SUMMARY_PARTS).find(([, types]) => types.includes(type)) ?? [OTHER_PART];
    counts.set(label, counts.get(label)! + 1);
  }
  const parts = [...counts].flatMap(([label, count]) => (count > 0 ? `${label} ${count} 条` : []));
  return `未读 ${unread} 条：${parts.join('、') || '点击下方列表查看'}`;
}
