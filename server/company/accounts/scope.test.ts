import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { groups, people, teams } from '../seed/people';
import { moveMember } from '../teams/membership';

let company: TestCompany;
beforeAll(async () => void (company = await startCompany({ now: '2026-03-06T10:00:00+08:00' })));
beforeEach(() => company.db.run('DELETE FROM settings'));
afterAll(() => company.stop());

const seenBy = async (phone: string): Promise<string[]> =>
  (await company.as(phone).get('/api/v1/user/creators')).data
    .map((person: { phone: string }) => person.phone)
    .sort();

const kashgar = ['02', '03', '04', '05', '06', '07', '13', '14', '15'];
const everybody = [...kashgar, '01', '08', '09', '10', '11', '12'].sort(); // all except the account awaiting review

it.each([
  ['an administrator', people.admin, everybody],
  ['a team owner', people.kashgarOwner, kashgar],
  ['a team administrator', people.kashgarAdmin, kashgar],
  ['somebody with the scope of a group', people.wangLei, ['04', '05', '06']],
  ['somebody with the scope of a team', people.chenGang, kashgar],
  ['somebody with the widest scope', people.wuJing, everybody],
  ['somebody with the narrowest scope', people.liNa, ['06']],
])('shows the right people to %s', async (_, phone, expected) => {
  expect(await seenBy(phone)).toEqual(expected.map((end) => `139000000${end}`));
});

it('shows users without a team only themselves, whatever their scope', async () => {
  company.db.update('users', people.newcomer, { view_scope: 'team' });
  expect(await seenBy(people.newcomer)).toEqual([people.newcomer]);
  company.db.update('users', people.newcomer, { view_scope: 'self' });
});

it('map and floating-filter scopes can add groups to the filter, never remove them', async () => {
  const groupsOf = async (phone: string, query: string): Promise<string[]> =>
    (await company.as(phone).get(`/api/v1/filter/groups${query}`)).data
      .map((group: { id: string }) => group.id)
      .sort();
  const all = Object.values(groups).sort();

  expect(await groupsOf(people.wangLei, '')).toEqual([groups.city]);
  expect(await groupsOf(people.wangLei, '?map=1')).toEqual(all);
  expect(await groupsOf(people.wangLei, '?ff=1')).toEqual(all);
  company.setSetting('map_scope', 'team'); // the default "all" of the individual maps doesn't widen it
  company.setSetting('map_lead', 'own_group');
  company.setSetting('floating_filter_scope', 'self');
  expect(await groupsOf(people.wangLei, '?map=1')).toEqual([groups.city, groups.county]);
  expect(await groupsOf(people.wangLei, '?map=lead')).toEqual([groups.city]);
  expect(await groupsOf(people.wangLei, '?ff=1')).toEqual([groups.city]);
  expect(await groupsOf(people.admin, '?map=lead')).toEqual(all);
  expect(await groupsOf(people.liNa, '')).toEqual([]);
});

it('lets members view only their own team, and administrators every team', async () => {
  const get = (phone: string, team: string, rest = 'members') =>
    company.as(phone).get(`/api/v1/teams/${team}/${rest}`);
  expect((await get(people.wangLei, teams.kashgar)).data).toHaveLength(kashgar.length);
  expect((await get(people.wangLei, teams.aksu)).status).toBe(403);
  expect((await get(people.wangLei, 'nowhere')).status).toBe(404);
  expect((await get(people.superAdmin, teams.aksu, `groups/${groups.aksuOne}/members`)).data).toMatchObject([
    { real_name: '何平', groupName: '一组' },
    { real_name: '孙涛' },
  ]);
  expect((await get(people.superAdmin, teams.aksu, `groups/${groups.city}/members`)).status).toBe(404);
  expect((await get(people.wangLei, teams.kashgar, 'groups')).data).toMatchObject([
    { id: groups.city, name: '城区组', memberCount: 3 },
    { id: groups.county, memberCount: 1 },
  ]);
  expect((await company.as(people.newcomer).get('/api/v1/teams')).data).toMatchObject([
    { id: teams.kashgar, name: '喀什团队', ownerName: '马志强', memberCount: 9 },
    { id: teams.aksu, ownerName: '赵敏', memberCount: 4 },
  ]);
});

it("records every change of team or group in the user's history", async () => {
  const history = async () => (await company.as(people.newcomer).get('/user/group-history')).data.list;
  const move = (teamId: string | null, groupId: string | null) => {
    company.clock.advance(60_000);
    moveMember(company, people.newcomer, { teamId, groupId });
  };
  expect(await history()).toEqual([]);
  move(teams.kashgar, groups.city);
  move(teams.kashgar, groups.city);
  move(teams.kashgar, groups.county);
  move(teams.aksu, null);
  move(null, null);
  const list = await history();
  expect(list.map((entry: { changeType: string }) => entry.changeType)).toEqual([
    'leave',
    'team_change',
    'transfer',
    'join',
  ]);
  expect(list[0]).toMatchObject({ current: true, teamName: null, note: '离开阿克苏团队' });
  expect(list[0]).not.toHaveProperty('validUntil');
  expect(list[2]).toMatchObject({
    current: false,
    groupName: '县域组',
    memberCount: 2,
    validUntil: list[1].validFrom,
  });
});
