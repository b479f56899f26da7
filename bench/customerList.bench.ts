import { it } from 'vitest';

import { saveLocalCustomers } from '@/records/customers';

import { type App, FROM_LAST_READ, openApp, signInOffline, SLOWER } from './app';
import { type Figure, printFigures } from './figures';
import { customers, STATUSES, visits } from './samples';

/** The customers tab of the built app in Chromium, offline, with the customers and visits of some years. */

const CUSTOMERS = 5000;

const CARDS = `document.querySelectorAll('[role=article]')`;
/** As many as a screen shows. */
const FEW = 3;
const cardsHave = (text: string, count = FEW) =>
  `[...${CARDS}].slice(0, ${count}).filter((card) => card.textContent.includes('${text}')).length === ${count}`;

async function phoneWith(count: number): Promise<App> {
  await signInOffline();
  await saveLocalCustomers(customers(count));
  const app = await openApp();
  await app.fillTable('customers.db', 'visits', visits(count));
  return app;
}

/** Opens the tab right after a start of the app. */
async function openTab(app: App, shown: string, from?: string): Promise<number> {
  const tab = app.page.getByRole('tab', { name: '客户' });
  await app.start('/profile', tab);
  return app.until(shown, () => tab.tap(), from);
}

it.each([
  { count: 5000, limit: 1000 },
  { count: 10_000, limit: 1600 },
])('opening the customer list with $count customers', async ({ count, limit }) => {
  const app = await phoneWith(count);
  const first: number[] = [];
  for (let run = 0; run < 5; run++) first.push(await openTab(app, cardsHave('13900')));
  const searches: Figure[] = [];
  // A search goes through the customers in order, so the last of these has to decrypt nearly all of them.
  for (const [what, place] of [
    ['near the top', 0.05],
    ['in the middle', 0.5],
    ['near the end', 0.95],
  ] as const) {
    const keyword = `第 ${count * place} 酒店`;
    await openTab(app, cardsHave('13900'));
    const box = app.page.getByRole('searchbox');
    const ms = await app.until(cardsHave(keyword, 1), async () => {
      await box.fill(keyword);
      await box.press('Enter');
    });
    searches.push({
      what: `a search by name right after the start, match ${what}`,
      ms: [ms],
      limit: place > 0.5 ? undefined : limit,
    });
    await box.fill('');
    await app.page.getByText(`共 ${count} 条记录`).waitFor();
    await app.rest();
  }
  const whole = await openTab(app, cardsHave('跟进记录', 20));
  await openTab(app, cardsHave('13900'));
  const rest = await app.longestTask(() => app.page.waitForTimeout(8000));
  printFigures(`Customer list opened, ${count} customers, processor ${SLOWER} times slower`, [
    { what: 'first rows, from the tap', ms: first, limit },
    ...searches,
    { what: '20 rows with their visits, from the tap', ms: whole },
    { what: 'longest task while the rest is decrypted', ms: rest },
  ]);
});

it('work in the customer list', async () => {
  const app = await phoneWith(CUSTOMERS);
  const { page } = app;
  const figures: Figure[] = [];
  const add = (what: string, limit: number, ms: number[]) => figures.push({ what, limit, ms });

  add('the tab opened: 20 rows after the data was read', 1000, [
    await openTab(app, cardsHave('跟进记录', 20), FROM_LAST_READ),
  ]);

  const box = page.getByRole('searchbox');
  const [keys, searches, filters, turns]: number[][] = [[], [], [], []];
  for (const digit of ['1', '2', '3', '4', '5']) {
    await box.fill('第 ');
    await box.focus();
    const typed = `document.querySelector('[role=searchbox]').value === '第 ${digit}'`;
    keys!.push(await app.until(typed, () => page.keyboard.press(digit)));
    searches!.push(await app.until(cardsHave(`第 ${digit}`), () => page.keyboard.press('Enter')));
  }
  add('a key stroke in the search box', 100, keys!);
  add('a search', 200, searches!);
  await box.fill('');
  await box.blur();
  await app.rest();

  let chosen = '状态类型';
  for (const status of STATUSES.slice(0, 5)) {
    await page.getByRole('button', { name: chosen, exact: true }).tap();
    const option = page.getByRole('radio', { name: status, exact: true });
    await option.waitFor();
    await app.rest();
    filters!.push(await app.until(cardsHave(status), () => option.tap()));
    chosen = status;
  }
  add('a filter', 200, filters!);

  for (let number = 2; number <= 6; number++) {
    const next = page.getByRole('button', { name: '下一页' });
    await next.scrollIntoViewIfNeeded();
    await app.rest();
    turns!.push(await app.until(`document.body.textContent.includes('${number} / ')`, () => next.tap()));
  }
  add('a page turn', 200, turns!);

  figures.push({
    what: 'longest task while the list scrolls',
    limit: 50,
    ms: await app.longestTaskWhileScrolling(),
  });

  const forms: number[] = [];
  for (let opened = 0; opened < 3; opened++) {
    const press = page.getByRole('button', { name: '添加客户' });
    forms.push(await app.until(`document.querySelector('[aria-label="门头对外名称"]')`, () => press.tap()));
    await page.keyboard.press('Escape');
    await app.rest();
  }
  add('the customer form opened', 500, forms);
  printFigures(
    `Customer list, ${CUSTOMERS} customers, ${CUSTOMERS * 4} visits, processor ${SLOWER} times slower`,
    figures,
  );
});
