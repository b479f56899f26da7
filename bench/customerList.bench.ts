import type { AddressInfo } from 'node:net';

import { type Browser, type CDPSession, chromium, type Page } from '@playwright/test';
import { afterAll, beforeAll, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { storedEntries } from '@/platform/keyValue/index.node';
import { secureEntries } from '@/platform/secureStore/index.node';
import type { Customer } from '@/records/base/types';
import { saveLocalCustomers } from '@/records/customers';

import { findChromium } from '../scripts/lib/chromium.mjs';
import { ensureWebBuild, webFolder } from '../scripts/lib/project.mjs';
import { serveWebBuild } from '../scripts/lib/webServer.mjs';
import { type Figure, printFigures } from './figures';

/**
 * The customers tab of the built app in Chromium, offline, with the customers and visits of some years and a slow
 * phone's processor. `WEB_BUILD` names another build than that of the project.
 */
const CUSTOMERS = 5000;
const VISITS_PER_CUSTOMER = 4;
const SLOWER = 4;
/** Between two measurements, for what follows the first. */
const REST_MS = 1000;

const STATUSES = ['待跟进', '有意向', '我方已签约', '竞品已签约', '无意向', '到期未续约'];
const COUNTIES = ['喀什市', '疏勒县', '疏附县', '叶城县', '和田市', '阿克苏市', '阿图什市'];

const time = (index: number) => new Date(Date.now() - index * 3_600_000).toISOString();

const customer = (index: number): Customer => ({
  id: `local_1767225600000_${index}`,
  shop_sign_name: `${COUNTIES[index % COUNTIES.length]}第 ${index} 大酒店`,
  company_name: `${COUNTIES[index % COUNTIES.length]}第 ${index} 酒店管理有限责任公司`,
  contact_name: '买买提·艾力',
  phone: `139${String(index).padStart(8, '0')}`,
  address: `新疆${COUNTIES[index % COUNTIES.length]}解放北路 ${index} 号`,
  remark: '用电量大，年底合同到期，需要再次拜访并报价。',
  status: STATUSES[index % STATUSES.length],
  business_type: index % 2 ? '酒店' : '工厂',
  route: COUNTIES[index % COUNTIES.length],
  monthly_volume: index % 90,
  contract_expiry_date: '2026-12-31',
  renewal_date: '2026-12-01',
  created_by: '王磊',
  createdAt: time(index),
  updatedAt: time(index),
});

const visits = () =>
  Array.from({ length: CUSTOMERS * VISITS_PER_CUSTOMER }, (_, index) => ({
    id: `local_visit_${index}`,
    customer_id: customer(index % CUSTOMERS).id,
    visit_date: time(index).slice(0, 10),
    visit_type: index % 2 ? '电话拜访' : '实地拜访',
    content: `第 ${index} 次：已介绍分时电价，客户要求下周给出报价单，并和老板商量。`,
    created_at: time(index),
  }));

const VISIT_COLUMNS = ['id', 'customer_id', 'visit_date', 'visit_type', 'content', 'created_at'];

async function fillPhone(): Promise<void> {
  await setAppMode('offline');
  await saveLocalCustomers(Array.from({ length: CUSTOMERS }, (_, index) => customer(index)));
  await page.evaluate((stored) => globalThis.__device.session.store(stored), {
    entries: {
      ...Object.fromEntries(storedEntries),
      agreed_offline: 'true',
      isOfflineMode: 'true',
      isLoggedIn: 'true',
      userPhone: '13800138000',
      offline_username: '王磊',
      camera_auto_open: 'false',
    },
    secrets: Object.fromEntries(secureEntries),
  });
  const columns = VISIT_COLUMNS.map((name) => `${name} TEXT${name === 'id' ? ' PRIMARY KEY' : ''}`);
  const values = VISIT_COLUMNS.map((name) => `value ->> '${name}'`);
  await page.evaluate(
    (statements) => globalThis.__device.sqlite.run('customers.db', statements),
    [
      { sql: `CREATE TABLE visits (${columns.join(', ')})` },
      {
        sql: `INSERT INTO visits SELECT ${values.join(', ')} FROM json_each(?)`,
        params: [JSON.stringify(visits())],
      },
    ],
  );
}

/** Says in the page when the SQLite worker has answered last: the visits are the last that the list waits for. */
const noteAnswers = () => {
  const Plain = Worker;
  globalThis.Worker = class extends Plain {
    constructor(...given: ConstructorParameters<typeof Plain>) {
      super(...given);
      this.addEventListener('message', () => Object.assign(globalThis, { answeredAt: performance.now() }));
    }
  };
};

/**
 * Milliseconds from a press until the page shows what is looked for: an expression over the document, asked in every
 * frame and counted when that frame has been drawn.
 */
async function until(shown: string, press: () => Promise<unknown>, from = 'seen.pressedAt'): Promise<number> {
  await page.evaluate((expression) => {
    const isShown = new Function(`return ${expression}`) as () => boolean;
    const seen = { pressedAt: 0, shownAt: 0 };
    Object.assign(globalThis, { seen });
    for (const type of ['pointerdown', 'keydown']) {
      addEventListener(type, () => (seen.pressedAt ||= performance.now()), { capture: true, once: true });
    }
    const look = () => {
      if (seen.pressedAt && isShown()) setTimeout(() => (seen.shownAt = performance.now()));
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  }, shown);
  await press();
  await page.waitForFunction('seen.shownAt > 0', undefined, { timeout: 120_000 });
  const took = await page.evaluate<number>(`seen.shownAt - ${from}`);
  await page.waitForTimeout(REST_MS);
  return took;
}

const CARDS = `document.querySelectorAll('[role=article]')`;
/** As many as a screen shows. */
const FEW = 3;
const cardsHave = (text: string, count = FEW) =>
  `[...${CARDS}].slice(0, ${count}).filter((card) => card.textContent.includes('${text}')).length === ${count}`;

let browser: Browser;
let page: Page;
let closeServer: () => void;

beforeAll(async () => {
  const folder = process.env.WEB_BUILD ?? webFolder;
  if (!process.env.WEB_BUILD) await ensureWebBuild();
  const server = await serveWebBuild({ folder, port: 0, addresses: {} });
  closeServer = () => server.close();
  browser = await chromium.launch({ executablePath: findChromium() });
  page = await browser.newPage({
    baseURL: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    viewport: { width: 412, height: 915 },
    hasTouch: true,
  });
  await page.goto('/nowhere');
  await page.waitForFunction(() => globalThis.__device?.session);
  await fillPhone();
}, 300_000);

afterAll(async () => {
  await browser?.close();
  closeServer?.();
});

it('customer list', async () => {
  await page.addInitScript(noteAnswers);
  const devtools = await page.context().newCDPSession(page);
  const setSpeed = (rate: number) => devtools.send('Emulation.setCPUThrottlingRate', { rate });
  /** As the first thing after a start. */
  const openTab = async (shown: string, from?: string) => {
    await setSpeed(1);
    await page.goto('/stats');
    const tab = page.getByRole('tab', { name: '客户' });
    await tab.waitFor();
    await page.waitForTimeout(REST_MS);
    await setSpeed(SLOWER);
    return until(shown, () => tab.click(), from);
  };

  const figures: Figure[] = [];
  const add = (what: string, limit: number | undefined, times: number[]) =>
    figures.push({
      what,
      limit,
      ms: Math.min(...times),
      note: times.length > 1 ? `worst ${Math.round(Math.max(...times))} ms` : '',
    });

  add('the tab opened: first rows, all customers read and decrypted', undefined, [
    await openTab(cardsHave('酒店')),
  ]);
  add('the tab opened: 20 rows after the data was read', 1000, [
    await openTab(cardsHave('跟进记录', 20), 'answeredAt'),
  ]);

  const box = page.getByRole('searchbox');
  const [keys, searches, filters, turns]: number[][] = [[], [], [], []];
  for (const digit of ['1', '2', '3', '4', '5']) {
    await box.fill('第 ');
    await box.focus();
    const typed = `document.querySelector('[role=searchbox]').value === '第 ${digit}'`;
    keys!.push(await until(typed, () => page.keyboard.press(digit)));
    searches!.push(await until(cardsHave(`第 ${digit}`), () => page.keyboard.press('Enter')));
  }
  add('a key stroke in the search box', 100, keys!);
  add('a search', 200, searches!);
  await box.fill('');
  await box.blur();
  await page.waitForTimeout(REST_MS);

  let chosen = '状态类型';
  for (const status of STATUSES.slice(0, 5)) {
    await page.getByRole('button', { name: chosen, exact: true }).click();
    const option = page.getByRole('radio', { name: status, exact: true });
    await option.waitFor();
    await page.waitForTimeout(REST_MS);
    filters!.push(await until(cardsHave(status), () => option.click()));
    chosen = status;
  }
  add('a filter', 200, filters!);

  for (let number = 2; number <= 6; number++) {
    const next = page.getByRole('button', { name: '下一页' });
    await next.scrollIntoViewIfNeeded();
    await page.waitForTimeout(REST_MS);
    turns!.push(await until(`document.body.textContent.includes('${number} / ')`, () => next.click()));
  }
  add('a page turn', 200, turns!);

  figures.push({ what: 'longest task while the list scrolls', limit: 50, ms: await longestTask(devtools) });

  const forms: number[] = [];
  for (let opened = 0; opened < 3; opened++) {
    const press = page.getByRole('button', { name: '添加客户' });
    forms.push(await until(`document.querySelector('[aria-label="门头对外名称"]')`, () => press.click()));
    await page.keyboard.press('Escape');
    await page.waitForTimeout(REST_MS);
  }
  add('the customer form opened', 500, forms);
  printFigures(
    `Customer list, ${CUSTOMERS} customers, ${CUSTOMERS * VISITS_PER_CUSTOMER} visits, processor ${SLOWER} times slower`,
    figures,
  );
});

/** Flings the list to its end and back; 0 when no task was as long as the browser reports (50 ms). */
async function longestTask(devtools: CDPSession): Promise<number> {
  await page.evaluate(() => {
    const tasks: number[] = [0];
    Object.assign(globalThis, { tasks });
    new PerformanceObserver((list) =>
      tasks.push(...list.getEntries().map(({ duration }) => duration)),
    ).observe({
      entryTypes: ['longtask'],
    });
  });
  for (const yDistance of [-1500, -1500, 1500, 1500]) {
    await devtools.send('Input.synthesizeScrollGesture', { x: 200, y: 600, yDistance, speed: 3000 });
  }
  return page.evaluate<number>('Math.max(...tasks)');
}
