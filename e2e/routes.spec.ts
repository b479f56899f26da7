/** With `ROUTE_SHOTS=1`, a picture of every screen on a large and a small phone is kept in `e2e/.results/routes/`. */
import type { Page } from '@playwright/test';

import { people } from '../server/company/seed/people';
import { expect, expectMessage, pickFiles, press, test } from './fixtures';
import { backupOf, stageRecords } from './records';
import { findCutOffTexts } from './largeType';
import { BROKEN_TEXT, ENTRANCES, type Opening, openings, TOURS } from './routes';

test.use({ permissions: ['camera', 'geolocation'], geolocation: { latitude: 39.4704, longitude: 75.9891 } });
test.describe.configure({ timeout: process.env.ROUTE_SHOTS ? 600_000 : 240_000 });

const softly = expect.configure({ soft: true });

const SMALL_PHONE = { width: 360, height: 640 };
const STILL_MS = 250;

/** The browser's messages about failed requests, and those of its SQLite about every new file. */
const NOT_OF_THE_APP = /^(Failed to load resource|Disassociating file with bad digest)/;

/** Returns all text on the screen, including inputs. */
const writingOn = (page: Page) =>
  page.evaluate(() => {
    const inputs = [...document.querySelectorAll<HTMLInputElement>('input, textarea')];
    return [document.body.innerText, ...inputs.map(({ value, placeholder }) => value || placeholder)].join(
      '\n',
    );
  });

/** Returns a function that opens a screen in the running app and records everything that is wrong with it. */
function inspector(page: Page, tour: string, shot: (name: string) => Promise<void>) {
  const logged: string[] = [];
  const requests = new Set<unknown>();
  page.on('console', (line) => {
    if (['warning', 'error'].includes(line.type()) && !NOT_OF_THE_APP.test(line.text()))
      logged.push(line.text());
  });
  page.on('request', (request) => request.resourceType() === 'fetch' && requests.add(request));
  page.on('requestfinished', (request) => requests.delete(request));
  page.on('requestfailed', (request) => requests.delete(request));
  page.on('load', () => requests.clear());

  return async ({ name, address, shows = '' }: Opening) => {
    await page.evaluate((to) => {
      history.pushState(null, '', to);
      dispatchEvent(new PopStateEvent('popstate'));
    }, address);
    let writing = '';
    async function writingAtRest() {
      const before = writing;
      writing = await writingOn(page);
      return writing && writing === before && requests.size === 0 ? writing : null;
    }
    await softly.poll(writingAtRest, { message: name, intervals: [STILL_MS] }).toContain(shows);
    softly(writing, name).not.toMatch(BROKEN_TEXT);
    softly(writing, name).not.toContain('页面不存在');
    softly(logged.splice(0), name).toEqual([]);

    const size = page.viewportSize()!;
    await page.setViewportSize(SMALL_PHONE);
    await page.waitForTimeout(STILL_MS);
    softly(await findCutOffTexts(page), `${name} with large type`).toEqual([]);
    await page.setViewportSize(size);

    if (process.env.ROUTE_SHOTS) {
      for (const size of [SMALL_PHONE, page.viewportSize()!]) {
        await page.setViewportSize(size);
        await page.waitForTimeout(STILL_MS);
        await shot(`routes/${size.width}/${tour}-${name}`);
      }
    }
    return writing;
  };
}

for (const { edition, person, has } of TOURS) {
  test(`${edition}, as ${person}: every route shows its records`, async ({
    page,
    openApp,
    company,
    shot,
  }) => {
    const records = await stageRecords(company);
    await openApp({ edition, signedInAs: people[person], at: '/wifi-sync' });
    await page.getByRole('button', { name: '导入数据', exact: true }).waitFor();
    if (edition === 'offline') {
      await pickFiles(page, '导入数据', backupOf(company, records));
      await press(page, /^智能模式/);
      await expectMessage(page, '新增');
    }
    const open = inspector(page, person === 'admin' ? person : edition, shot);
    const all = openings(records, has);
    const screens = new Set<string>();
    for (const opening of all) screens.add(await open(opening));
    expect(screens.size, 'different screens').toBeGreaterThan(all.length / 2);
  });
}

test('signed out: every sign-in and agreement screen opens', async ({ page, openApp, shot }) => {
  await openApp();
  await page.getByPlaceholder('请输入手机号').waitFor();
  const open = inspector(page, 'entrance', shot);
  for (const address of ENTRANCES) await open({ name: address.slice(1), address });
});
