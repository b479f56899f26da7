import { expect, it } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';

import { loadOwners, ownerOf } from './importOwners';

const company = await companyForTests({ seed: true });

it('an import can go to the people, teams and groups that the backend names', async () => {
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
