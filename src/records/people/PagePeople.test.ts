import { people } from '~server/company/seed/people';
import { beforeEach, describe, expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { keyValueFaults } from '@/platform/keyValue/index.node';

import { emptyFilter, normalizeFilter, readCreatorFilter, writeCreatorFilter } from './filter';
import { PagePeople } from './PagePeople';

const company = await companyForTests();
beforeEach(() => signInOnPhone(company, people.wangLei));

/** The scope that the button names, that of the rows, and the stored one. */
const scopes = async (page: PagePeople) => [
  page.current().filter?.scope,
  page.current().shown?.people.choice.scope,
  (await readCreatorFilter()).scope,
];

async function seen(page = new PagePeople('customer')) {
  await page.load();
  await page.follow();
  return page;
}

it('begins with the scope of the role, which is not stored, and takes over what another page has chosen', async () => {
  const page = await seen();
  expect(await scopes(page)).toEqual(['group', 'group', null]);
  (await seen()).updateFilter({ ...emptyFilter(), scope: 'self' });
  expect(await scopes(await seen(page))).toEqual(['self', 'self', 'self']);
});

it('keeps a change that is made while it loads, and one that cannot be stored', async () => {
  const page = new PagePeople('customer');
  keyValueFaults.fail = (operation) => operation === 'set';
  const load = page.load();
  page.updateFilter({ ...emptyFilter(), scope: 'all' });
  await load;
  expect(await scopes(page)).toEqual(['all', 'all', null]);
  await page.follow();
  expect(await scopes(page)).toEqual(['all', 'all', null]);
});

it('shows all that the account sees while the scope is turned off, until the page is seen again', async () => {
  const page = await seen();
  page.updateFilter(emptyFilter());
  await page.follow();
  expect(await scopes(page)).toEqual([null, 'all', null]);
  expect(await scopes(await seen(page))).toEqual(['group', 'group', null]);
});

it('a name that was picked in the offline edition hides nobody', async () => {
  await writeCreatorFilter(normalizeFilter({ scope: 'team', selectedCreators: ['王磊', '张三'] }));
  expect((await seen()).current().filter).toEqual({ ...emptyFilter(), scope: 'group' });
});

it('an answer that comes once a colleague has signed in shows nobody else to who has left', async () => {
  const page = await seen();
  const release = company.faults.hold('GET /api/v1/filter/team-members');
  const follow = page.follow();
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

  it('is given up, and stays while the backend has not told', async () => {
    company.faults.refuse('GET /api/v1/user/me');
    expect(await scopes(await seen())).toEqual(['all', 'all', 'all']);
    company.faults.clear();
    expect(await scopes(await seen())).toEqual([null, 'all', null]);
    expect(await scopes(await seen())).toEqual(['group', 'group', null]);
  });
});

it('has no button where the company or the user wants none, and then shows everybody', async () => {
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
])('offline %o names %o', async (choice, picked) => {
  await writeCreatorFilter(normalizeFilter(choice));
  await setAppMode('offline');
  const page = await seen();
  expect(page.current().filter).toMatchObject({
    selectedCreators: picked,
    scope: picked.length ? 'team' : null,
  });
});
