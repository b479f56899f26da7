import { people } from '~server/company/seed/people';
import { beforeEach, describe, expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { keyValueFaults } from '@/platform/keyValue/index.node';

import { emptyFilter, normalizeFilter, readCreatorFilter, writeCreatorFilter } from './filter';
import { PagePeople } from './PagePeople';

const company = await companyForTests();
beforeEach(() => signInOnPhone(company, people.wangLei));

/** Returns the scope on the button, that of the rows, and the stored one. */
const scopes = async (page: PagePeople) => [
  page.current().filter?.scope,
  page.current().shown?.people.choice.scope,
  (await readCreatorFilter()).scope,
];

async function seen(page = new PagePeople('customer')) {
  await page.load();
  await page.refresh();
  return page;
}

it("starts with the role's default filter scope and adopts one chosen on another page", async () => {
  const page = await seen();
  expect(await scopes(page)).toEqual(['group', 'group', null]);
  (await seen()).updateFilter({ ...emptyFilter(), scope: 'self' });
  expect(await scopes(await seen(page))).toEqual(['self', 'self', 'self']);
});

it("keeps a filter change made while loading, even if it can't be stored", async () => {
  const page = new PagePeople('customer');
  keyValueFaults.fail = (operation) => operation === 'set';
  const load = page.load();
  page.updateFilter({ ...emptyFilter(), scope: 'all' });
  await load;
  expect(await scopes(page)).toEqual(['all', 'all', null]);
  await page.refresh();
  expect(await scopes(page)).toEqual(['all', 'all', null]);
});

it('shows all records the account may see while no scope is set, until the page is reopened', async () => {
  const page = await seen();
  page.updateFilter(emptyFilter());
  await page.refresh();
  expect(await scopes(page)).toEqual([null, 'all', null]);
  expect(await scopes(await seen(page))).toEqual(['group', 'group', null]);
});

it('ignores names that were picked in the offline edition', async () => {
  await writeCreatorFilter(normalizeFilter({ scope: 'team', selectedCreators: ['王磊', '张三'] }));
  expect((await seen()).current().filter).toEqual({ ...emptyFilter(), scope: 'group' });
});

it('discards a team list that arrives after another user has signed in', async () => {
  const page = await seen();
  const release = company.faults.hold('GET /api/v1/filter/team-members');
  const follow = page.refresh();
  await signInOnPhone(company, people.liNa);
  release();
  expect(await follow).toBe(false);
});

describe('a scope that the company no longer allows', () => {
  beforeEach(async () => {
    await writeCreatorFilter({ ...emptyFilter(), scope: 'all' });
    company.setSetting('floating_filter_scope', 'team');
    return () => company.setSetting('floating_filter_scope', 'all');
  });

  it('is reset once the backend answers, and kept until then', async () => {
    company.faults.refuse('GET /api/v1/user/me');
    expect(await scopes(await seen())).toEqual(['all', 'all', 'all']);
    company.faults.clear();
    expect(await scopes(await seen())).toEqual([null, 'all', null]);
    expect(await scopes(await seen())).toEqual(['group', 'group', null]);
  });
});

it('shows everyone when the company or the user has disabled the filter button', async () => {
  await writeCreatorFilter({ ...emptyFilter(), scope: 'self' });
  company.setSetting('floating_filter_pages', { photo: false });
  const unwanted = new PagePeople('customer', () => Promise.resolve(false));
  for (const page of [new PagePeople('photo'), unwanted]) {
    expect((await seen(page)).current()).toMatchObject({ filter: null, shown: { isEverybody: true } });
  }
});

it.each([
  [{ scope: 'self', selectedCreators: ['李娜'] }, []],
  [{ scope: 'team', selectedCreators: [people.liNa] }, []],
  [{ scope: 'team', selectedCreators: ['李娜'] }, ['李娜']],
])('in the offline edition, the stored filter %o selects the people %o', async (choice, picked) => {
  await writeCreatorFilter(normalizeFilter(choice));
  await setAppMode('offline');
  const page = await seen();
  expect(page.current().filter).toMatchObject({
    selectedCreators: picked,
    scope: picked.length ? 'team' : null,
  });
});
