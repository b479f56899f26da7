import fs from 'node:fs';

import { it } from 'vitest';

import { writeSpreadsheet } from '@/core/exchange/spreadsheet';
import { todayKeyPlus } from '@/core/lib/dateKeys';
import { TEMPLATE_TITLES } from '@/features/customers/transfer/importRows';
import { saveLocalCustomers } from '@/records/customers';

import { type App, openApp, signInOffline, SLOWER } from './app';
import { type Figure, printFigures } from './figures';
import { customers, time, visits } from './samples';

/** Imports, exports and the screens that look over all customers, offline, in the built app in Chromium. */

const COUNT = 5000;
const DOUBLES = 500;

const says = (text: string) => `document.body.textContent.includes('${text}')`;

async function fullPhone(): Promise<App> {
  await signInOffline();
  const all = customers(COUNT);
  await saveLocalCustomers(
    all.map((customer, index) => ({
      ...customer,
      phone: all[index % (COUNT - DOUBLES)]!.phone,
      contract_expiry_date: todayKeyPlus(index % 200),
      renewal_date: index % 2 ? todayKeyPlus(1 + (index % 150)) : null,
    })),
  );
  const app = await openApp();
  await app.fillTable('customers.db', 'visits', visits(COUNT));
  const leads = all.map(({ shop_sign_name, phone, address }, index) => ({
    id: `outcall_${index}`,
    customer_name: shop_sign_name,
    phone,
    address,
    created_at: time(index),
    updated_at: time(index),
  }));
  await app.fillTable('local_outcall.db', 'outcall_customers', leads);
  return app;
}

async function openBatchBar({ page }: App): Promise<void> {
  await page.goto('/');
  await page.getByText('跟进记录').first().waitFor();
  await page
    .getByRole('article')
    .first()
    .click({ position: { x: 8, y: 8 }, delay: 1500 });
  await page.getByRole('button', { name: '多选编辑' }).tap();
}

/** Returns the peak memory of the page's process, if the system provides it. */
async function peakMemory({ page }: App): Promise<string> {
  const session = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  const files = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => `/proc/${id}/status`);
  const peaks = files
    .filter(fs.existsSync)
    .map((file) => Number(/VmHWM:\s*(\d+)/.exec(fs.readFileSync(file, 'utf8'))?.[1]));
  return peaks.length > 0 ? `${Math.round(Math.max(...peaks) / 1024)} MB` : 'unknown';
}

async function measureFiles(): Promise<void> {
  const app = await fullPhone();
  const { page } = app;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const figures: Figure[] = [];

  await openBatchBar(app);
  const before = await peakMemory(app);
  const ms = await app.until('__device.share.shared.length > 0', () => button('导出').tap());
  const note = `peak memory ${await peakMemory(app)}, before it ${before} (limit 500 MB)`;
  figures.push({ what: 'the full export', ms, limit: 10_000, note });

  const cell = (title: string, row: number) => (title.endsWith('日期') ? '2026/3/31' : `${title}${row}`);
  const rowsFrom = (first: number) => [
    TEMPLATE_TITLES,
    ...Array.from({ length: COUNT }, (_, row) => TEMPLATE_TITLES.map((title) => cell(title, first + row))),
  ];
  const files = {
    'a.xlsx': Buffer.from(await writeSpreadsheet([{ name: '客户', rows: rowsFrom(0) }])),
    'a.csv': Buffer.from(rowsFrom(COUNT).join('\n')),
  };
  for (const [name, buffer] of Object.entries(files)) {
    const chooser = page.waitForEvent('filechooser');
    const pick = () =>
      button('导入')
        .tap()
        .then(async () => (await chooser).setFiles({ name, mimeType: 'application/octet-stream', buffer }));
    figures.push({
      what: `${name} imported`,
      ms: await app.until(says(`成功导入 ${COUNT} 条`), pick),
      limit: 10_000,
    });
    await button('确定').tap();
  }
  printFigures(`${COUNT} customers, ${COUNT * 4} visits and ${COUNT} leads, at full speed`, figures);
}

async function measureScreens(): Promise<void> {
  const app = await fullPhone();
  const { page } = app;
  const figures: Figure[] = [];
  const add = (what: string, ms: number, limit?: number) => figures.push({ what, ms, limit });
  const card = page.getByText('跟进记录').first();

  /** Opens a screen by its address, since some have no button. The customers and visits are already loaded. */
  async function open(path: string, shown: string) {
    await app.start('/customer', card);
    return app.until(shown, () =>
      page.evaluate((to) => {
        dispatchEvent(new Event('pointerdown'));
        history.pushState(null, '', to);
        dispatchEvent(new PopStateEvent('popstate'));
      }, path),
    );
  }

  add(
    'expiring contracts: first rows, from the opening',
    await open('/expiring-customers', says('合同：')),
    500,
  );
  const hasToday = says('合同 今天到期');
  add(
    'expiring contracts: a filter',
    await app.until(`!${hasToday}`, () => page.getByText('续约到期').tap()),
    200,
  );

  add(
    'merge: first groups, from the opening',
    await open('/customer-merge', says(`发现 ${DOUBLES} 组`)),
    500,
  );

  await open('/customer-duplicate', says('输入关键词开始查重'));
  await page.getByPlaceholder('输入客户简称或公司全名').fill('酒店');
  add(
    'duplicate search that finds all',
    await app.until(says(`共 ${COUNT} 条（`), () => page.keyboard.press('Enter')),
    500,
  );

  await open('/customer-create', says('智能填写'));
  await page.getByLabel('粘贴客户信息').fill('客户说等等再看'.repeat(286));
  await app.rest();
  add(
    'smart paste of 2,000 characters',
    await app.until(says('识别完成'), () => page.getByText('智能识别').tap()),
    300,
  );
  printFigures(`${COUNT} customers, processor ${SLOWER} times slower`, figures);
}

// A single test: a second one would start without the key that Node.js keeps using for phone numbers.
it('customer import and export, and screens that read all customers', async () => {
  await measureFiles();
  await measureScreens();
});
