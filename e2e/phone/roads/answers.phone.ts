import { people } from '../../../server/company/seed/people';
import { expect, test } from '../fixtures';
import { CACHE } from '../native/Disk';

test('the phone keeps no readable answers of the backend', async ({ phone, openApp, company }) => {
  const answer = phone.disk.cache('http-cache', '.1', Buffer.from('13800138000'));
  await openApp({ signedInAs: people.wangLei });
  await phone.sees('喀什金穗实业有限公司');
  const kept = company.requests.filter(({ headers }) => headers['cache-control'] !== 'no-store');
  expect(kept.map(({ path }) => path)).toEqual([]);
  expect([phone.disk.isFile(answer), phone.disk.isFolder(`${CACHE}http-cache`)]).toEqual([false, false]);
});
