import { groups, people, teams } from '~server/company/seed/people';
import { beforeEach, expect, it, onTestFinished } from 'vitest';

import { SCREEN_TIMEOUT_MS } from '@/core/backend/apiClient';
import { delay } from '@/core/lib/async';
import { saveNetUser } from '@/core/session/netToken';
import { mayManageUsers, ROLE_LABELS, rolesUpTo } from '@/core/session/roles';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { claimNetCustomer } from '@/records/customers';
import { onDataOutdated } from '@/records/upkeep/autoCustomerSync';
import { registerToastListener } from '@/ui/feedback/toast';

import { Account, accountFacts } from './account/Account';
import { GroupHistory } from './account/GroupHistory';
import { logLines } from './account/logLines';
import { PagedList, UnpagedList } from './backend/lists';
import { type AdminUserItem, groupPath, idParam, TEAMS, USERS } from './backend/records';
import { JoinRequests } from './join/JoinRequests';
import { actionFor, type JoinRequest } from './join/joinRules';
import { contactRows, Contacts } from './members/Contacts';
import { matching, MemberPicker, Members } from './members/Members';
import { groupPlace, teamPlace } from './members/places';
import { PublicSea } from './sea/PublicSea';
import { newUserProblem } from './users/userChanges';
import { UserEdit } from './users/UserEdit';

const company = await companyForTests();

let toasts: (string | undefined)[];
beforeEach(async () => {
  toasts = [];
  registerToastListener(({ title }) => toasts.push(title));
  await signInOnPhone(company, people.admin);
});

it.each([
  [403, { code: 403, msg: '没有权限' }, ['没有权限'], false],
  [200, { code: '200', data: [] }, ['加载失败'], false],
  [502, 'Bad Gateway', [], true],
])('keeps the loaded list after the failed answer %i %j', async (status, body, said, isStale) => {
  const list = new UnpagedList(TEAMS);
  await list.load();
  company.faults.answer(`GET ${TEAMS}`, status, body);
  await list.load();
  expect(list.current()).toMatchObject({ items: { length: 2 }, isLoading: false, isStale });
  expect(toasts).toEqual(said);
});

it.each([
  [200, { code: 0, data: { list: [{ id: 'g' }], ruleText: '按日计算' } }, [{ id: 'g' }], undefined],
  [200, 'OK', [], undefined],
  [403, { code: 200, msg: '没有权限', data: { list: [] } }, [{ id: 'before' }], '没有权限'],
])(
  'judges the group history by its HTTP status, not by the code in the body: %i %j',
  async (status, body, items, refusal) => {
    const history = new GroupHistory();
    const path = 'GET /user/group-history';
    company.faults.answer(path, 200, { code: 200, data: { list: [{ id: 'before' }] } }, 1);
    await history.load();
    company.faults.answer(path, status, body);
    await history.load();
    expect(history.current()).toMatchObject({ items, isKnown: true, isStale: false });
    expect(history.current().refusal).toBe(refusal);
  },
);

it('says that somebody has no team only when the backend has said so', async () => {
  await signInOnPhone(company, people.newcomer);
  company.faults.refuse(/./, 1);
  const contacts = new Contacts();
  await contacts.load();
  expect(contacts.current().isKnown).toBe(false);
  await contacts.load();
  expect(contacts.current()).toMatchObject({ isKnown: true, own: { team_id: null } });
});

it('stops marking members as cached once all late answers have arrived', async () => {
  await new UnpagedList(TEAMS).load();
  const list = new Members(teamPlace(teams.kashgar));
  onTestFinished(onDataOutdated(list.renew));
  const release = company.faults.hold(/./);
  const loading = list.load();
  await delay(SCREEN_TIMEOUT_MS + 100);
  release();
  await loading;
  expect(list.current().members).not.toEqual([]);
  await eventually(() => expect(list.current().isStale).toBe(false));
});

it('waits for the updated list after a join request is decided, however long that takes', async () => {
  await company
    .as(people.newcomer)
    .post('/api/v1/join-requests', { targetKind: 'team', teamId: teams.kashgar });
  const requests = new JoinRequests();
  await requests.pending.load();
  const [request] = requests.pending.current().items;
  company.faults.delay('GET /api/v1/join-requests/pending', SCREEN_TIMEOUT_MS + 200, 1);
  await requests.review(request!, true);
  expect(requests.pending.current()).toMatchObject({ items: [], isStale: false });
});

it('removes a join request that a colleague has decided first', async () => {
  const { data } = await company
    .as(people.newcomer)
    .post('/api/v1/join-requests', { targetKind: 'team', teamId: teams.aksu });
  const requests = new JoinRequests();
  await requests.pending.load();
  const request = requests.pending.current().items.find(({ id }) => id === data.id)!;
  await company.as(people.aksuOwner).post(`/api/v1/join-requests/${data.id}/review`, { approve: false });
  await requests.review(request, true);
  expect(toasts).toEqual(['该申请已处理']);
  expect(requests.pending.current().items).not.toContainEqual(request);
});

it('shows only the latest load of a paged list, and leaves a page that no longer exists', async () => {
  const users = new PagedList<AdminUserItem>(USERS, 10);
  company.faults.delay(`GET ${USERS}`, 200, 1);
  const slow = users.filter({ keyword: '' });
  await eventually(() => expect(company.requests.at(-1)?.path).toContain(USERS));
  await Promise.all([slow, users.filter({ keyword: '王' })]);
  expect(users.current().items.map((user) => user.real_name)).toEqual(['王磊']);
  await users.load(2);
  expect(users.current()).toMatchObject({ page: 1, pages: 1, isLoading: false });
});

it("an id from a link can't change the path of a request", async () => {
  expect(groupPath('a/../b', 'c?d')).toBe('/api/v1/teams/a%2F..%2Fb/groups/c%3Fd');
  const before = company.requests.length;
  await new Members(groupPlace(idParam('..'), groups.city)).load();
  await new UserEdit(idParam(['a', 'b'])).load();
  expect(company.requests.length).toBe(before);
});

it.each([
  ['super_admin', true],
  ['admin', true],
  ['team_admin', true],
  ['team_owner', false],
  ['user', false],
  [undefined, false],
])('role %s may manage users: %s', (role, may) => {
  expect(mayManageUsers(role)).toBe(may);
});

it("offers roles only up to the user's own rank, and validates a new user", () => {
  expect(rolesUpTo('team_owner').map((role) => ROLE_LABELS[role])).toEqual([
    '团队管理员',
    '团队负责人',
    '普通用户',
  ]);
  expect(rolesUpTo('constructor')).toEqual(['user']);
  const problem = (phone: string, password: string) =>
    newUserProblem({ phone, password, realName: '', role: '' });
  expect(problem('23700000001', '')).toBe('请输入 11 位手机号');
  expect(problem('13700000001', 'abcdefgh')).toBe('密码需至少 8 位且同时含字母和数字');
  expect(problem(' 13700000001 ', 'abc 1234')).toBeNull();
});

it('saving a nickname and then a permission keeps the other fields', async () => {
  const edit = new UserEdit(people.wuJing);
  const stored = async () => (await company.as(people.admin).get(`${USERS}/${people.wuJing}`)).data;
  await edit.save({ displayName: ' 小吴 ' });
  await edit.save({ canExport: true });
  expect(await stored()).toMatchObject({ displayName: '小吴', canExport: true, groupId: groups.aksuTwo });
});

it('saving a new member keeps the team that a colleague has assigned meanwhile', async () => {
  const edit = new UserEdit(people.newcomer);
  await edit.load();
  const account = company.as(people.admin);
  await account.patch(`${USERS}/${people.newcomer}`, { teamId: teams.kashgar });
  await edit.save({ canExport: true });
  const { data } = await account.get(`${USERS}/${people.newcomer}`);
  expect(data).toMatchObject({ teamId: teams.kashgar, canExport: true });
});

it('shows the cached user without a status while the backend is unreachable', async () => {
  await saveNetUser({ id: people.admin, phone: people.admin, nickname: '', realName: null, role: 'admin' });
  company.faults.refuse(/./);
  const account = new Account();
  await account.load();
  expect(accountFacts(account.current().user!)).toContainEqual(['状态', '-']);
  expect(account.current()).toMatchObject({ isLoading: false, counts: { customers: null, visits: null } });
  expect(toasts).toEqual([]);
});

it('keeps selected members after a refused addition, and is read-only for team administrators', async () => {
  await signInOnPhone(company, people.kashgarOwner);
  const members = new Members(teamPlace(teams.kashgar));
  const picker = new MemberPicker(members);
  await Promise.all([members.load(), picker.openPicker()]);
  expect(members.current()).toMatchObject({ name: '喀什团队', mayEdit: true });
  const found = matching(members.place, picker.current().candidates, '王');
  expect(found.map(members.place.candidateLine)).toEqual([`${people.wangLei} · 普通用户 · 已属：喀什团队`]);

  picker.togglePick(people.sunTao);
  await picker.confirmAdd();
  expect(picker.current()).toMatchObject({ isOpen: true, picked: [people.sunTao] });
  expect(toasts).toEqual(['不能添加其他团队的成员']);

  await signInOnPhone(company, people.kashgarAdmin);
  await members.load();
  expect(members.current().mayEdit).toBe(false);
});

it("lists the user's own group first, then the others in order of appearance", () => {
  const members = ['x', null, 'own', 'known', 'x'].map((groupId, id) => ({
    id,
    phone: `${id}`,
    role: '',
    groupId,
  }));
  const rows = contactRows({
    own: { group_id: 'own' },
    members,
    groups: [{ id: 'known', name: '一组', memberCount: 1 }],
  });
  expect(rows.map((row) => (row.kind === 'member' ? row.member.phone : row.text)).join(' ')).toBe(
    '我的小组（1 人） 2 团队其他成员 其他小组（2 人） 0 4 未分组（1 人） 1 一组（1 人） 3',
  );
});

it.each([
  ['team', 't1', 'mine'],
  ['team', 't2', 'pending'],
  ['team', 't3', 'apply'],
  ['group', 'g1', 'mine'],
  ['group', 't2', 'other'],
] as const)('for the %s %s, the join action is "%s"', (kind, id, action) => {
  const own: JoinRequest[] = [
    { id: 1, targetKind: 'team', teamId: 't2', status: 'pending' },
    { id: 2, targetKind: 'team', teamId: 't3', status: 'rejected' },
  ];
  expect(actionFor({ kind, id, name: '' }, { teamId: 't1', groupId: 'g1', role: 'user' }, own)).toBe(action);
});

it('shows the team membership from the backend, not the stored one, and lists its groups', async () => {
  await signInOnPhone(company, people.sunTao);
  await company.as(people.admin).patch(`${USERS}/${people.sunTao}`, { teamId: teams.kashgar });
  const requests = new JoinRequests();
  await requests.load();
  await eventually(() =>
    expect(requests.groups.current().items.map(({ name }) => name)).toEqual(['城区组', '县域组']),
  );
  expect(requests.current().standing).toMatchObject({ teamName: '喀什团队', groupId: undefined });
});

it('removes an unowned customer that a colleague has claimed first', async () => {
  const sea = new PublicSea({ showAlert: async () => true });
  await sea.load();
  const [first, second, ...rest] = sea.current().customers;
  await claimNetCustomer(first!.id);
  await signInOnPhone(company, people.wangLei);
  await sea.claim(first!);
  await sea.claim(second!);
  expect([toasts, sea.current().customers]).toEqual([['领取失败', '领取成功'], rest]);
});

it('checks who owns a customer before reporting an unanswered claim as failed', async () => {
  await signInOnPhone(company, people.wangLei);
  const sea = new PublicSea({ showAlert: async () => true });
  await sea.load();
  const [mine, free, taken] = sea.current().customers;
  const claim = 'POST /api/v1/customers/';
  company.faults.dropAnswer(claim, 1);
  await sea.claim(mine!);
  company.faults.refuse(claim, 1);
  await sea.claim(free!);
  expect(sea.current().customers).toContainEqual(free);
  await company.as(people.sunTao).post(`/api/v1/customers/${taken!.id}/claim`);
  company.faults.refuse(claim, 1);
  await sea.claim(taken!);
  expect(toasts).toEqual(['领取成功', '领取失败', '领取失败']);
  expect(sea.current().customers.map(({ id }) => id)).not.toContain(taken!.id);
});

it('keeps a claimed customer out of a list that was asked for before the claim', async () => {
  const sea = new PublicSea({ showAlert: async () => true });
  await sea.load();
  const { customers } = sea.current();
  const release = company.faults.hold('GET /api/v1/customers');
  company.faults.answer('GET /api/v1/customers', 200, { code: 200, data: { customers } });
  const pull = sea.load();
  await sea.claim(customers[0]!);
  release();
  await pull;
  expect(sea.current().customers).toEqual(customers.slice(1));
});

it('describes a sign-in with mostly unknown details', () => {
  expect(logLines({ id: 1, username: '', location: '机房', device: 'A7', osVersion: '13' })).toEqual([
    '时间：-',
    '登录城市：—  ·  机房',
    '设备：—（识别码 A7）',
    '系统 / 客户端：—',
    'IP：—',
  ]);
});
