import { randomUUID } from 'node:crypto';

import { buildNumber, version } from '../../../package.json';
import type { Company } from '../base/company';
import { ago } from './moments';
import { people, teams } from './people';

/** Adds the history of 王磊's groups. */
export function seedGroupHistory({ db, time }: Company): void {
  const periods = [
    { days: 120, type: 'join', group: null, members: null, note: '入职' },
    { days: 110, type: 'join', group: '县域组', members: 2, note: null },
    { days: 45, type: 'transfer', group: '城区组', members: 3, note: '城区客户增多，调入支援' },
  ];
  periods.forEach(({ days, type, group, members, note }, i) => {
    const next = periods[i + 1];
    db.insert('group_history', {
      id: randomUUID(),
      user_id: people.wangLei,
      change_type: type,
      team_name: '喀什团队',
      group_name: group,
      member_count: members,
      note,
      from_at: ago(time, days, '09:00'),
      until_at: next && ago(time, next.days, '09:00'),
    });
  });
}

/** Adds two requests of the newcomer: one rejected, one pending. */
export function seedJoinRequests({ db, time }: Company): void {
  const rejected = { status: 'rejected', reject_reason: '本团队暂不增员，请申请喀什团队' };
  const requests = [
    { days: 4, team_id: teams.aksu, team_name: '阿克苏团队', note: null, ...rejected },
    { days: 1, team_id: teams.kashgar, team_name: '喀什团队', note: '新入职，负责疏勒县' },
  ];
  for (const { days, ...request } of requests) {
    db.insert('join_requests', {
      id: randomUUID(),
      user_id: people.newcomer,
      created_at: ago(time, days, '10:20'),
      ...request,
    });
  }
}

export function seedOfflineSignIns({ db, time }: Company): void {
  const phone = { device: 'A7F3-22C9', device_type: 'mobile', device_model: 'M2102K1C', os_name: 'Android' };
  const tablet = { device: 'D01B-9E40', device_type: 'tablet', device_model: 'TB-J606F', os_name: 'Android' };
  const entries = [
    { days: 0, clock: '08:12', result: 'success', city: '喀什市', ...phone },
    { days: 1, clock: '08:05', result: 'success', city: '喀什市', ...phone },
    { days: 1, clock: '08:04', result: 'fail', city: '喀什市', ...phone },
    { days: 6, clock: '19:40', result: 'success', city: '疏勒县', ...tablet },
    { days: 20, clock: '09:31', result: 'success', city: null, ...phone },
  ];
  for (const { days, clock, ...entry } of entries) {
    db.insert('offline_sign_ins', {
      id: randomUUID(),
      username: people.wangLei,
      os_version: '13',
      browser: '客户端',
      ip: '192.168.1.20',
      province: entry.city && '新疆维吾尔自治区',
      received_at: ago(time, days, clock),
      ...entry,
    });
  }
}

/** Adds the current version, so that no update is offered, and a disabled newer one for testing updates. */
export function seedVersions({ db }: Company): void {
  const none = { force: false, browser_download: false, apk_url: '', file_size: 0 };
  const present = { code: buildNumber, version, notes: '', enabled: true, ...none };
  const next = { code: 999, version: '9.9.9', notes: '用于检查更新流程', enabled: false, ...none };
  for (const row of [present, next]) db.insert('app_versions', row);
}
