import type { Id } from '../backend/records';

export type TargetKind = 'team' | 'group';

export interface JoinRequest {
  id: Id;
  targetKind: TargetKind;
  teamId?: Id | null;
  groupId?: Id | null;
  teamName?: string | null;
  groupName?: string | null;
  status: string;
  createdAt?: string | null;
  note?: string | null;
  rejectReason?: string | null;
  applicantRealName?: string | null;
  applicantName?: string | null;
  applicantPhone?: string | null;
}

export interface Target {
  kind: TargetKind;
  id?: Id | null;
  name: string;
}

/** The user's team, group and role. */
export interface Standing {
  teamId?: Id;
  groupId?: Id;
  teamName?: string;
  groupName?: string;
  role: string;
}

export const KIND_LABELS: Record<TargetKind, string> = { team: '团队', group: '小组' };

export const targetOf = (request: JoinRequest): Target =>
  request.targetKind === 'team'
    ? { kind: 'team', id: request.teamId, name: request.teamName || KIND_LABELS.team }
    : { kind: 'group', id: request.groupId, name: request.groupName || KIND_LABELS.group };

export const applicantOf = (request: JoinRequest): string =>
  request.applicantRealName || request.applicantName || '未知用户';

/** Returns the time as the backend wrote it, in its own time zone. */
export const submittedAt = ({ createdAt }: JoinRequest): string =>
  createdAt?.slice(0, 16).replace('T', ' ') || '-';

export type CardAction = 'mine' | 'pending' | 'other' | 'apply';

/**
 * Returns what the user can do about a team or group. Members of a team may apply for another team, but members
 * of a group not for another group.
 */
export function actionFor({ kind, id }: Target, standing: Standing, own: readonly JoinRequest[]): CardAction {
  const present = kind === 'team' ? standing.teamId : standing.groupId;
  if (present && present === id) return 'mine';
  const isAskedFor = own.some(
    (one) => one.status === 'pending' && one.targetKind === kind && targetOf(one).id === id,
  );
  if (isAskedFor) return 'pending';
  return kind === 'group' && present ? 'other' : 'apply';
}

export function standingHint({ teamId, teamName, groupId, groupName }: Standing): string {
  if (!teamId)
    return '您尚未加入任何团队。申请加入团队后，这里会出现该团队下的小组，可再申请加入（先团队后小组）。';
  const rest = groupId ? ` · 小组「${groupName || '未命名'}」` : '，可在下方申请加入该团队下的小组';
  return `您已在团队「${teamName || '未命名'}」${rest}。`;
}
