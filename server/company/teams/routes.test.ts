import { afterEach, beforeEach, describe, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { findUser } from '../accounts/users';
import { groups, people, teams } from '../seed/people';

let company: TestCompany;
beforeEach(async () => void (company = await startCompany()));
afterEach(() => company.stop());

const USERS = '/api/v1/admin/users';
const REQUESTS = '/api/v1/join-requests';
const KASHGAR = `/api/v1/teams/${teams.kashgar}`;
const AKSU = `/api/v1/teams/${teams.aksu}`;
const CITY = `${KASHGAR}/groups/${groups.city}`;
const { superAdmin, admin, kashgarOwner, kashgarAdmin, aksuOwner, wangLei, liNa, sunTao, newcomer } = people;

const user = (phone: string) => findUser(company, phone)!;
const account = (role: string) => ({ phone: '13700000001', password: 'Kashi2026x', role });
const messagesOf = (phone: string) =>
  company.db
    .all<{ content: string }>("SELECT content FROM messages WHERE user_id = ? AND title LIKE '%加入%'", phone)
    .map(({ content }) => content);
const waiting = async () => (await company.as(admin).get(`${REQUESTS}/pending`)).data[0].id as string;

type Method = 'get' | 'post' | 'patch' | 'delete';

/**
 * The last column tells how many of the five roles are allowed, from the highest down. The team owner, team
 * administrator and user belong to 喀什团队.
 */
it.each<[Method, string, object | undefined, number]>([
  ['get', USERS, undefined, 4],
  ['get', `${USERS}/${liNa}`, undefined, 4],
  ['get', `${USERS}/${sunTao}`, undefined, 2],
  ['post', USERS, account('team_admin'), 4],
  ['post', USERS, account('admin'), 1],
  ['post', USERS, account('team_owner'), 0],
  ['post', USERS, account('super_admin'), 0],
  ['patch', `${USERS}/${liNa}`, { status: 'disabled', role: 'user', canExport: false }, 4],
  ['patch', `${USERS}/${liNa}`, { can_export: true }, 2],
  ['patch', `${USERS}/${liNa}`, { role: 'admin' }, 2],
  ['patch', `${USERS}/${liNa}`, { role: 'team_owner' }, 1],
  ['patch', `${USERS}/${liNa}`, { role: 'super_admin' }, 1],
  ['patch', `${USERS}/${newcomer}`, { status: 'disabled' }, 2],
  ['patch', `${USERS}/${superAdmin}`, { status: 'disabled' }, 0],
  ['patch', `${USERS}/:self`, { viewScope: 'self' }, 0],
  ['post', '/api/v1/teams', { name: '和田团队' }, 2],
  ['delete', KASHGAR, undefined, 2],
  ['post', `${KASHGAR}/members`, { userIds: [newcomer] }, 3],
  ['post', `${KASHGAR}/members`, { userIds: [newcomer, sunTao] }, 2],
  ['post', `${KASHGAR}/members`, { userIds: [newcomer, superAdmin] }, 2],
  ['post', `${AKSU}/members`, { userIds: [newcomer] }, 2],
  ['delete', `${KASHGAR}/members/${liNa}`, undefined, 3],
  ['delete', `${KASHGAR}/members/${sunTao}`, undefined, 0],
  ['post', `${KASHGAR}/groups`, { name: '新组' }, 3],
  ['post', `${AKSU}/groups`, { name: '新组' }, 2],
  ['patch', CITY, { name: '新组' }, 3],
  ['delete', CITY, undefined, 3],
  ['delete', `${KASHGAR}/groups/${groups.aksuOne}`, undefined, 0],
  ['post', `${CITY}/members`, { userIds: [people.chenGang] }, 3],
  ['delete', `${CITY}/members/${liNa}`, undefined, 3],
  ['get', `${REQUESTS}/my`, undefined, 5],
  ['get', `${REQUESTS}/pending`, undefined, 4],
  ['post', REQUESTS, { targetKind: 'team', teamId: teams.aksu }, 5],
  ['post', `${REQUESTS}/:waiting/review`, { approve: true }, 4],
])('%s %s with %j is allowed for the top %i roles', async (method, route, body, allowed) => {
  const path = route.replace(':waiting', await waiting());
  const state = () =>
    ['users', 'teams', 'team_groups'].map((table) => company.db.all(`SELECT * FROM ${table}`));
  const before = state();
  for (const [rank, phone] of [superAdmin, admin, kashgarOwner, kashgarAdmin, wangLei].entries()) {
    company.db.sqlite.exec('SAVEPOINT attempt');
    const { status } = await company.as(phone)[method](path.replace(':self', phone), body);
    expect(rank < allowed ? [200] : [403, 404], user(phone).role).toContain(status);
    if (status !== 200) expect(state()).toEqual(before);
    company.db.sqlite.exec('ROLLBACK TO attempt; RELEASE attempt');
  }
});

describe('accounts', () => {
  it('can be filtered by keyword, role and status; a team sees its own and unassigned ones', async () => {
    const phones = async (caller: string, query: string) => {
      const { data } = await company.as(caller).get(`${USERS}?${query}`);
      return [data.total, data.list.map((one: { phone: string }) => one.phone)];
    };
    expect(await phones(admin, 'keyword=王')).toEqual([1, [wangLei]]);
    expect(await phones(admin, 'role=team_owner&pageSize=1&page=2')).toEqual([2, [aksuOwner]]);
    expect(await phones(aksuOwner, 'status=disabled')).toEqual([1, [people.waitingForReview]]);
  });

  it("are created once, with a strong password and in the creating manager's team", async () => {
    const create = (changes = {}) => company.as(kashgarAdmin).post(USERS, { ...account('user'), ...changes });
    expect((await create({ password: 'password12' })).status).toBe(400);
    expect((await create({ real_name: '艾力' })).data).toMatchObject({
      realName: '艾力',
      teamId: teams.kashgar,
    });
    expect((await create()).status).toBe(409);
  });

  it('keep their group unless the team changes, and refuse invalid values', async () => {
    const change = (phone: string, body: object) => company.as(admin).patch(`${USERS}/${phone}`, body);
    const kept = await change(liNa, { teamId: teams.kashgar, displayName: '小李' });
    expect(kept.data).toMatchObject({ groupId: groups.city, nickname: '小李' });
    expect((await change(liNa, { teamId: teams.aksu })).data).toMatchObject({
      teamId: teams.aksu,
      groupId: null,
    });
    expect((await change(liNa, { viewScope: 'everything' })).status).toBe(400);
    expect((await change(liNa, { canDelete: true, teamId: 'none' })).status).toBe(404);
    expect(user(liNa).canDelete).toBe(false);

    await change(people.waitingForReview, { status: 'enabled' });
    expect(company.db.all('SELECT id FROM users WHERE pending_review')).toEqual([]);
    await change(aksuOwner, { teamId: null });
    expect((await company.as(admin).get('/api/v1/teams')).data[1].ownerName).toBeNull();
  });
});

describe('teams and groups', () => {
  it('need unique names, and add either all given members or none', async () => {
    const asAdmin = company.as(admin);
    expect((await asAdmin.post('/api/v1/teams', { name: ' 喀什团队 ' })).status).toBe(409);
    expect((await asAdmin.patch(CITY, { name: '县域组' })).status).toBe(409);
    expect((await asAdmin.patch(CITY, { description: '' })).data).toMatchObject({
      name: '城区组',
      description: null,
    });
    expect((await asAdmin.post(`${KASHGAR}/members`, { userIds: [newcomer, 'nobody'] })).status).toBe(404);
    expect((await asAdmin.post(`${CITY}/members`, { userIds: [newcomer] })).body.msg).toBe(
      '只能添加本团队成员',
    );
    await asAdmin.post(`${KASHGAR}/members`, { userIds: [liNa] });
    expect([user(newcomer).teamId, user(liNa).groupId]).toEqual([null, groups.city]);
  });

  it('leave accounts and history behind when deleted, and reject open requests', async () => {
    await company.as(admin).delete(KASHGAR);
    expect(user(wangLei)).toMatchObject({ teamId: null, groupId: null });
    const history = await company.as(wangLei).get('/user/group-history');
    expect(history.data.list[0]).toMatchObject({ changeType: 'leave', current: true });
    const [request] = (await company.as(newcomer).get(`${REQUESTS}/my`)).data;
    expect(request).toMatchObject({ status: 'rejected', teamName: '喀什团队', rejectReason: '团队已删除' });
  });
});

describe('a request to join', () => {
  const forCounty = { targetKind: 'group', groupId: groups.county };
  const review = (phone: string, id: string, body: object = { approve: true }) =>
    company.as(phone).post(`${REQUESTS}/${id}/review`, body);

  it('notifies its reviewers, can be decided only once and informs the applicant', async () => {
    const apply = (phone: string) => company.as(phone).post(REQUESTS, forCounty);
    expect((await apply(sunTao)).status).toBe(400);
    const { id } = (await apply(liNa)).data;
    expect((await apply(liNa)).status).toBe(409);
    expect(messagesOf(kashgarAdmin)).toContain(`李娜（${liNa}）申请加入小组「县域组」，等待审核`);
    expect(messagesOf(aksuOwner)).toEqual([]);
    expect((await review(aksuOwner, id)).status).toBe(403);

    await review(kashgarAdmin, id, { approve: false, rejectReason: '已满' });
    expect((await review(admin, id)).body.msg).toBe('该申请已处理');
    await review(kashgarAdmin, (await apply(liNa)).data.id);
    expect(user(liNa).groupId).toBe(groups.county);
    expect(messagesOf(liNa).sort()).toEqual([
      '你加入小组「县域组」的申请被拒绝：已满',
      '你已加入小组「县域组」',
    ]);
  });

  it("can't be reviewed by its applicant, nor approved after the applicant left the team", async () => {
    const { id } = (await company.as(kashgarAdmin).post(REQUESTS, forCounty)).data;
    expect((await review(kashgarAdmin, id)).status).toBe(403);
    await company.as(admin).delete(`${KASHGAR}/members/${kashgarAdmin}`);
    expect((await review(admin, id)).status).toBe(409);
    expect(user(kashgarAdmin).teamId).toBeNull();
  });
});
