import { people, teams } from '~server/company/seed/people';
import { expect, it } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';

import { loadOwners, ownerOf } from './importOwners';

const company = await companyForTests({ seed: true });

it("offers the backend's users, teams and groups as owners of an import", async () => {
  await signInOnPhone(company, '13900000002');
  const owners = await loadOwners();
  for (const kind of ['user', 'team', 'group'] as const) {
    const [first] = owners[kind];
    expect(first).toMatchObject({ id: expect.stringMatching(/./), name: expect.stringMatching(/./) });
    expect(ownerOf(kind, first!.id)).toEqual({ type: kind, [`${kind}Id`]: first!.id });
  }
  company.faults.answer('GET /api/v1/teams', 500, 'no JSON');
  expect(await loadOwners()).toMatchObject({ user: owners.user, team: [] });
  company.faults.refuse('GET /api/v1/filter/groups');
  await expect(loadOwners()).rejects.toThrow();
});

it('distinguishes users and groups of the same name', async () => {
  await signInOnPhone(company, people.admin);
  const admin = company.as(people.admin);
  await admin.post('/api/v1/admin/users', { phone: '13700000001', realName: '王磊', password: 'Kashi2026x' });
  await admin.post(`/api/v1/teams/${teams.kashgar}/groups`, { name: '一组' });
  const { user, group } = await loadOwners();
  const named = (list: typeof user, name: string) =>
    list.map((one) => one.name).filter((one) => one.startsWith(name));
  expect(named(user, '王磊')).toEqual(['王磊(13700000001)', '王磊(13900000005)']);
  expect(named(group, '一组')).toEqual(['一组(阿克苏团队)', '一组(喀什团队)']);
  expect(named(group, '二组')).toEqual(['二组']);
});
