import { groups, people, teams } from '~server/company/seed/people';
import { beforeEach, expect, it } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';
import { registerToastListener, type Toast } from '@/ui/feedback/toast';

import { readRankData } from './rankData';
import { Ranking } from './Ranking';
import { rankingPath } from './rankRequests';

const company = await companyForTests();
let toasts: Toast[];
beforeEach(() => {
  toasts = [];
  registerToastListener((toast) => toasts.push(toast));
});

it('requests a group instead of its team, and dates only for a custom period', () => {
  const choice = {
    ...new Ranking().current().choice,
    teamId: 't',
    start: new Date(2026, 2, 1),
    end: new Date(2026, 2, 5),
  };
  expect(rankingPath(choice)).toBe('/api/v1/ranking?period=week&dim=user&team_id=t');
  expect(rankingPath({ ...choice, period: 'custom', groupId: 'a&b', personId: '1' })).toBe(
    '/api/v1/ranking?period=custom&dim=user&group_id=a%26b&user_id=1&start=2026-03-01&end=2026-03-05',
  );
});

it("tolerates missing lists and invalid numbers in the backend's answer", () => {
  const byFormal = [
    null,
    { formal: 'x' },
    { formal: -1 },
    ...Array.from({ length: 11 }, () => ({ formal: '2' })),
  ];
  const data = readRankData({
    totals: { formal: 'x' },
    byFormal,
    byConversion: [{}],
    statusRank: { formal: [{ percent: {} }] },
  });
  expect(data.byFormal.map(({ formal }) => formal)).toEqual(Array(10).fill(2));
  expect(JSON.stringify(data)).not.toMatch(/null|NaN|undefined/);
  expect(data.viewScope.scope).toBe('self');
  expect(readRankData({ totals: { formal: '3' }, byConversion: [{}] }).hasData).toBe(false);
  expect(readRankData({ totals: { lead: 1 } }).hasData).toBe(true);
});

it('resets a team the user may not see, and shows only the latest choice', async () => {
  await signInOnPhone(company, people.kashgarOwner);
  const ranking = new Ranking();
  await Promise.all([
    ranking.pickPeriod('last_month'),
    ranking.pickPeriod('month'),
    ranking.choose({ teamId: teams.aksu, groupId: groups.aksuOne }),
  ]);
  expect(ranking.current()).toMatchObject({
    choice: { teamId: '', groupId: '' },
    data: { hasData: true, period: { label: '本月' } },
    running: null,
  });
});

it('reports a refused request, but not after pull-to-refresh', async () => {
  await signInOnPhone(company, people.admin);
  const ranking = new Ranking();
  await ranking.choose({ period: 'custom', end: new Date(2000, 0, 1) });
  await ranking.loadRanking('refresh');
  expect(toasts).toMatchObject([{ title: '加载失败', text: '请选择正确的起止日期' }]);
  expect(ranking.current()).toMatchObject({ data: null, running: null });
});

it('switches from an empty week to a period with data once, unless the user chose the week', async () => {
  const today = new Date(company.time.day());
  company.clock.advance(Date.UTC(today.getUTCFullYear(), today.getUTCMonth() + 1, 20) - today.getTime());
  await signInOnPhone(company, people.admin);
  const ranking = new Ranking();
  await ranking.loadRanking();
  expect(ranking.current()).toMatchObject({
    choice: { period: 'last_month' },
    data: { hasData: true },
    running: null,
  });
  await ranking.choose({ period: 'week' });

  const picked = new Ranking();
  await Promise.all([picked.loadRanking(), picked.pickPeriod('week')]);
  for (const { current } of [ranking, picked]) expect(current().data?.hasData).toBe(false);
  expect(toasts).toMatchObject([{ title: '本周暂无新增数据', text: '已自动切换到上月' }]);
});
