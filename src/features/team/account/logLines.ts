import { momentText } from '@/core/lib/dateText';
import { labelsFrom } from '@/core/session/roles';
import { timeOf } from '@/records/base/times';

import type { Id } from '../backend/records';

/** A sign-in to the offline edition, as the backend has recorded it. */
export type LoginLog = { id: Id; username: string } & Partial<
  Record<
    | 'result'
    | 'ts'
    | 'province'
    | 'city'
    | 'location'
    | 'deviceType'
    | 'deviceModel'
    | 'device'
    | 'osName'
    | 'osVersion'
    | 'browser'
    | 'ip',
    string | null
  >
>;

export const resultLabel = labelsFrom({ success: '成功', fail: '失败' });
const deviceLabel = labelsFrom({
  mobile: '手机',
  tablet: '平板',
  pc: '电脑',
  emulator: '模拟器',
  unknown: '未知',
});

export function momentOrDash(text: unknown): string {
  const time = timeOf(text);
  return (time && momentText(time)) || '-';
}

const joined = (...parts: unknown[]) => parts.filter(Boolean).join(' · ') || '—';

export const logLines = (log: LoginLog): string[] => [
  `时间：${momentOrDash(log.ts)}`,
  `登录城市：${log.city || log.province || '—'}${log.location ? `  ·  ${log.location}` : ''}`,
  `设备：${joined(deviceLabel(log.deviceType), log.deviceModel)}${log.device ? `（识别码 ${log.device}）` : ''}`,
  `系统 / 客户端：${joined(log.osName && `${log.osName} ${log.osVersion ?? ''}`.trim(), log.browser)}`,
  `IP：${log.ip || '—'}`,
];
