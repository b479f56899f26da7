import { randomUUID } from 'node:crypto';

import { isAdministrator, isTeamManager, managesTeam, requirePermission } from '../accounts/scope';
import { findUser, findUsers, nameOf, type User } from '../accounts/users';
import type { Company } from '../base/company';
import { allOf, type Condition, where } from '../base/store';
import { type Fields, flagOf, textOf } from '../base/values';
import type { Family } from '../http/family';
import { badInput, conflict, notFound } from '../http/refusal';
import { signedIn } from '../http/routes';
import { sendMessage } from '../messages/records';
import { moveMember, moveToTeam } from './membership';
import { groupOf, teamOf } from './records';

const tables = `
  -- group_id is null in a request for a team. The names outlive a target that is deleted.
  CREATE TABLE join_requests (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    team_id TEXT NOT NULL,
    team_name TEXT NOT NULL,
    group_id TEXT,
    group_name TEXT,
    status TEXT NOT NULL DEFAULT 'pending',
    note TEXT,
    reject_reason TEXT,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX join_requests_by_user ON join_requests (user_id);
  CREATE INDEX join_requests_by_status ON join_requests (status, team_id);
`;

const REQUESTS = '/api/v1/join-requests';
const LONGEST_NOTE = 255;
const PENDING = where("r.status = 'pending'");

interface Target {
  teamId: string;
  teamName: string;
  groupId: string | null;
  groupName: string | null;
}

type JoinRequest = Target & { id: string; status: string; applicantPhone: string; createdAt: string };

/** Returns requests, newest first. Conditions refer to the table as `r`. */
const findRequests = ({ db, time }: Company, condition: Condition): JoinRequest[] =>
  db
    .all<Omit<JoinRequest, 'createdAt'> & { createdAt: number }>(
      `SELECT r.id, iif(r.group_id IS NULL, 'team', 'group') AS targetKind, r.team_id AS teamId,
              r.team_name AS teamName, r.group_id AS groupId, coalesce(g.name, r.group_name) AS groupName,
              r.status, r.note, r.reject_reason AS rejectReason, r.created_at AS createdAt,
              u.real_name AS applicantRealName, u.display_name AS applicantName, u.id AS applicantPhone
       FROM join_requests r JOIN users u ON u.id = r.user_id LEFT JOIN team_groups g ON g.id = r.group_id
       WHERE ${condition.sql} ORDER BY r.created_at DESC, r.rowid DESC`,
      ...condition.values,
    )
    .map((row) => ({ ...row, createdAt: time.iso(row.createdAt) }));

function requestOf(company: Company, id: string): JoinRequest {
  const [request] = findRequests(company, where('r.id = ?', id));
  if (!request) throw notFound('申请不存在');
  return request;
}

const targetText = ({ teamName, groupName }: Target) =>
  groupName ? `小组「${groupName}」` : `团队「${teamName}」`;

const mayReview = (user: User, { teamId, applicantPhone }: JoinRequest) =>
  managesTeam(user, teamId) && (applicantPhone !== user.id || isAdministrator(user));

function noteIn(value: unknown): string | null {
  const note = textOf(value);
  if (note && note.length > LONGEST_NOTE) throw badInput(`最多 ${LONGEST_NOTE} 个字`);
  return note;
}

/** Returns the team or group that a request is for. Only members of a team can apply for one of its groups. */
function targetIn(company: Company, applicant: User, body: Fields): Target {
  if (body.targetKind === 'team') {
    const team = teamOf(company, textOf(body.teamId));
    if (applicant.teamId === team.id) throw badInput('你已在该团队中');
    return { teamId: team.id, teamName: team.name, groupId: null, groupName: null };
  }
  if (body.targetKind !== 'group') throw badInput('申请类型不正确');
  const { id, name, teamId } = groupOf(company, textOf(body.groupId));
  if (applicant.teamId !== teamId) throw badInput('请先加入该小组所在的团队');
  if (applicant.groupId === id) throw badInput('你已在该小组中');
  return { teamId, teamName: applicant.teamName!, groupId: id, groupName: name };
}

function tellReviewers(company: Company, applicant: User, request: JoinRequest): void {
  const reviewers = findUsers(company, where("u.role <> 'user' AND u.status = 'enabled'"))
    .filter((user) => user.id !== applicant.id && mayReview(user, request))
    .map(({ id }) => id);
  sendMessage(company, reviewers, {
    type: 'approval',
    title: '新的加入申请',
    content: `${nameOf(applicant)}（${applicant.phone}）申请加入${targetText(request)}，等待审核`,
  });
}

function approve(company: Company, request: JoinRequest): void {
  const { teamId, groupId } = request;
  const applicant = findUser(company, request.applicantPhone)!;
  if (!groupId) moveToTeam(company, applicant, teamId);
  else if (applicant.teamId === teamId) moveMember(company, applicant.id, { teamId, groupId });
  else throw conflict('申请人已不在该团队');
  company.db.update('join_requests', request.id, { status: 'approved' });
  sendMessage(company, [applicant.id], {
    type: 'approval',
    title: '加入申请已通过',
    content: `你已加入${targetText(request)}`,
  });
}

function reject(company: Company, request: JoinRequest, reason: string | null): void {
  company.db.update('join_requests', request.id, { status: 'rejected', reject_reason: reason });
  sendMessage(company, [request.applicantPhone], {
    type: 'approval',
    title: '加入申请被拒绝',
    content: `你加入${targetText(request)}的申请被拒绝${reason ? `：${reason}` : ''}`,
  });
}

/** Rejects all pending requests for a team or group that is being deleted. */
export function rejectPending(company: Company, which: Condition, reason: string): void {
  for (const request of findRequests(company, allOf(PENDING, which))) reject(company, request, reason);
}

export const joinRequests: Family = {
  tables,
  routes: [
    signedIn.get(`${REQUESTS}/my`, ({ company, user }) =>
      findRequests(company, where('r.user_id = ?', user.id)),
    ),

    signedIn.get(`${REQUESTS}/pending`, ({ company, user }) => {
      requirePermission(isAdministrator(user) || isTeamManager(user));
      return findRequests(company, PENDING).filter((request) => mayReview(user, request));
    }),

    signedIn.post(REQUESTS, ({ company, user, body }) => {
      const { db, time } = company;
      const note = noteIn(body.note);
      const { teamId, teamName, groupId, groupName } = targetIn(company, user, body);
      const same = where('r.user_id = ? AND r.team_id = ? AND r.group_id IS ?', user.id, teamId, groupId);
      if (db.count('join_requests r', allOf(PENDING, same)) > 0) throw conflict('已有待审核的申请');
      return db.transaction(() => {
        const id = randomUUID();
        db.insert('join_requests', {
          id,
          user_id: user.id,
          team_id: teamId,
          team_name: teamName,
          group_id: groupId,
          group_name: groupName,
          note,
          created_at: time.now(),
        });
        const request = requestOf(company, id);
        tellReviewers(company, user, request);
        return request;
      });
    }),

    signedIn.post(`${REQUESTS}/:id/review`, ({ company, user, body, params: { id } }) => {
      const request = requestOf(company, id);
      requirePermission(mayReview(user, request));
      if (request.status !== 'pending') throw conflict('该申请已处理');
      const isApproved = flagOf(body.approve);
      if (isApproved === null) throw badInput('缺少审核结果');
      company.db.transaction(() =>
        isApproved ? approve(company, request) : reject(company, request, noteIn(body.rejectReason)),
      );
      return requestOf(company, id);
    }),
  ],
};
