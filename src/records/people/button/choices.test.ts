import { groups, people, teams } from '~server/company/seed/people';
import { beforeEach, describe, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';

import { creatorItems, creatorsFrom, type FilterChoices, loadFilterChoices, NO_CHOICES } from './choices';
import { getFloatingFilterConfig, isPageEnabled, type ScopeCap } from './config';
import { emptyFilter, type ViewScope } from '../filter';
import { selectionLabel } from './selectionLabel';

const company = await companyForTests();
beforeEach(() => company.db.run('DELETE FROM settings'));

async function load(cap: ScopeCap = 'all') {
  let choices: FilterChoices = NO_CHOICES;
  const isComplete = await loadFilterChoices(cap, (part) => (choices = { ...choices, ...part }));
  return { ...choices, isComplete };
}

const ids = (list: readonly { id: string }[]) => list.map(({ id }) => id);
const ALL: ViewScope[] = ['self', 'group', 'team', 'team_view', 'group_view', 'all'];

describe('in the network edition', () => {
  it.each([
    ['an administrator whatever the cap', people.admin, 'self', ALL, 'all'],
    ['a salesperson', people.wangLei, 'all', ALL, 'group'],
    ['a salesperson up to the group', people.wangLei, 'own_group', ['self', 'group'], 'group'],
    [
      'somebody without a group',
      people.kashgarOwner,
      'team',
      ['self', 'team', 'team_view', 'group_view'],
      'team_view',
    ],
    ['somebody who sees only own records', people.liNa, 'self', ['self'], 'self'],
  ] as const)('offers the right scopes to %s', async (_, phone, cap, scopes, accountScope) => {
    await signInOnPhone(company, phone);
    expect(await load(cap)).toMatchObject({ scopeOptions: scopes, accountScope });
  });

  it('offers the people, groups and teams that the backend lets the user see', async () => {
    await signInOnPhone(company, people.wangLei);
    storedEntries.set('offline_username', '王磊');
    const choices = await load();
    expect(choices.isComplete).toBe(true);
    expect(ids(await creatorItems(choices)).sort()).toEqual([
      people.kashgarAdmin,
      people.wangLei,
      people.liNa,
    ]);
    expect(ids(choices.groupOptions)).toEqual(Object.values(groups));
    expect(choices.groupOptions[0]).toEqual({ id: groups.city, name: '城区组', teamId: teams.kashgar });
    expect(ids(choices.teamOptions)).toContain(teams.kashgar);
  });

  it("offers only the user's own records while the account can't be loaded", async () => {
    await signInOnPhone(company, people.admin);
    company.faults.refuse('GET /api/v1/user/me');
    expect(await load()).toMatchObject({
      isComplete: false,
      scopeOptions: ['self'],
      groupOptions: [],
    });
  });

  it('adds phone numbers to tell people with the same name apart', () => {
    expect(
      creatorsFrom([
        { phone: '1', name: ' 王磊 ' },
        { phone: '2', name: '王磊' },
        { phone: '3', name: '' },
        { name: '无号' },
      ]),
    ).toEqual([
      { id: '1', name: '王磊(1)' },
      { id: '2', name: '王磊(2)' },
      { id: '3', name: '3' },
    ]);
  });
});

it('offers the names stored on the phone in the offline edition', async () => {
  await setAppMode('offline');
  const nobody = await load();
  expect(nobody).toMatchObject({ scopeOptions: ['team'], displayId: '' });
  expect(ids(await creatorItems(nobody))).toEqual(['当前用户']);
  storedEntries.set('currentUser', '{"display_name":"王磊"}');
  storedEntries.set('local_user_name', '李娜');
  expect(ids(await creatorItems(await load()))).toEqual(['李娜', '王磊']);
});

describe('the company settings of the filter button', () => {
  const setPages = (pages: object) => company.setSetting('floating_filter_pages', pages);

  it('are requested at most once a minute, and stay cached when the backend fails', async () => {
    await signInOnPhone(company, people.wangLei);
    company.setSetting('floating_filter_scope', 'team');
    setPages({ stats: false });
    const [config] = await Promise.all([getFloatingFilterConfig(), getFloatingFilterConfig()]);
    expect(config).toEqual({ enabled: true, scope: 'team', pages: { stats: false } });
    expect([isPageEnabled(config, 'stats'), isPageEnabled(config, 'customer')]).toEqual([false, true]);
    const asked = () => company.requests.filter(({ path }) => path === '/api/v1/settings').length;
    expect(asked()).toBe(1);

    company.faults.refuse('GET /api/v1/settings');
    vi.useFakeTimers({ toFake: ['Date'] });
    for (const requests of [1, 2]) {
      vi.advanceTimersByTime(45_000);
      expect(await getFloatingFilterConfig()).toBe(config);
      expect(asked()).toBe(requests);
    }
    vi.useRealTimers();
    await setAppMode('offline');
    expect(await getFloatingFilterConfig()).toEqual({ enabled: true, scope: 'all' });
  });

  it.each([
    [undefined, { enabled: true, scope: 'all' }],
    [
      { enabled: 0, scope: 'group', pages: ['stats'] },
      { enabled: true, scope: 'all' },
    ],
    [
      { enabled: false, pages: { photo: null } },
      { enabled: false, scope: 'all', pages: { photo: true } },
    ],
  ])('are read from %o as %o', async (floatingFilter, expected) => {
    company.faults.answer('GET /api/v1/settings', 200, { data: { floatingFilter } });
    expect(await getFloatingFilterConfig()).toEqual(expected);
  });
});

it('labels the current filter selection', async () => {
  const creators = [{ id: '1', name: '王磊' }];
  const network: FilterChoices = {
    ...NO_CHOICES,
    edition: 'network',
    accountScope: 'group',
    scopeOptions: ALL,
    groupOptions: [{ id: 'g', name: '城区组', teamId: '' }],
    teamOptions: [{ id: 't', name: '喀什团队' }],
  };
  const offline: FilterChoices = {
    ...NO_CHOICES,
    edition: 'offline',
    displayId: '李娜',
    scopeOptions: ['team'],
  };
  for (const [choices, filter, expected] of [
    [network, {}, '仅看本组'],
    [{ ...NO_CHOICES, edition: 'network' }, { scope: 'group' }, '仅看本组'],
    [{ ...network, accountScope: null }, {}, '全部人员'],
    [{ ...network, accountScope: null, scopeOptions: ['self'] }, {}, '按权限显示'],
    [network, { scope: 'group_view', selectedGroupIds: ['g'] }, '按小组 · 城区组'],
    [network, { scope: 'group_view', selectedGroupIds: ['g', 'h'] }, '按小组 · 2 个组'],
    [network, { scope: 'team_view', selectedTeamIds: ['gone'] }, '按团队查看'],
    [network, { scope: 'team', selectedCreators: ['1', '2', '3'] }, '指定人员 · 3 人'],
    [network, { scope: 'team', selectedCreators: ['1'] }, '按用户名查看'],
    [offline, {}, '李娜'],
    [{ ...offline, displayId: '' }, {}, '本机全部'],
    [offline, { selectedCreator: '1' }, '王磊'],
    [offline, { selectedCreator: '赵敏' }, '赵敏'],
  ] as const) {
    expect(selectionLabel({ ...emptyFilter(), ...filter } as never, choices, creators)).toBe(expected);
  }
});
