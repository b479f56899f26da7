import { people } from '../../../server/company/seed/people';
import { expect, test } from '../fixtures';

test('sends every backend request with caching disabled', async ({ phone, openApp, company }) => {
  await openApp({ signedInAs: people.wangLei });
  await phone.sees('喀什金穗实业有限公司');
  const kept = company.requests.filter(({ headers }) => headers['cache-control'] !== 'no-store');
  expect(kept.map(({ path }) => path)).toEqual([]);
});
