import { it } from 'vitest';

import { LeadBatch } from '@/features/leads/list/batch/LeadBatch';
import { LeadList } from '@/features/leads/list/LeadList';
import { LeadTransfer } from '@/features/leads/sheet/LeadTransfer';
import { documentDialog } from '@/platform/documentPicker/index.node';
import { writeSpreadsheet } from '@/core/exchange/spreadsheet';
import { cacheFolder, writeBytes } from '@/platform/fileSystem';
import { storedEntries } from '@/platform/keyValue/index.node';
import { shownAlerts } from '@/platform/systemAlert/index.node';

import { openApp, signInOffline, SLOWER } from './app';
import { type Figure, printFigures, timed } from './figures';
import { day, many } from './phoneCustomers';

/** The lead list, offline, with some bought lists of numbers and years of calls. */

const LEADS = 5000;
const STATUSES = ['待跟进', '有意向', '无意向'];

const lead = (index: number) => ({
  id: `outcall_${index}`,
  name: `线索门头 ${index}`,
  customer_name: `线索门头 ${index}`,
  phone: `139${String(index).padStart(8, '0')}`,
  address: `新疆喀什地区喀什市解放北路 ${index} 号`,
  contact_person: '买买提·艾力',
  customer_status: STATUSES[index % 3],
  follow_up_tag: '["重点跟进","已报价"]',
  last_note: '用电量大，年底合同到期。',
  created_at: day(index),
  updated_at: day(index),
});

const followup = (index: number) => ({
  id: `followup_${index}`,
  customer_id: `outcall_${index % LEADS}`,
  type: '电话',
  content: '已介绍分时电价，客户要求下周给出报价单。',
  created_at: day(index),
});

const CARDS = `[...document.querySelectorAll('[role=article]')]`;
const cardsHave = (text: string, count = 3) =>
  `${CARDS}.slice(0, ${count}).filter((card) => card.textContent.includes('${text}')).length === ${count}`;

/** Runs in the page. Records when the SQLite worker has returned the leads; the first is read separately. */
const NOTE_READ = `globalThis.Worker = class extends Worker {
  constructor(...given) {
    super(...given);
    this.addEventListener('message', ({ data }) => {
      if (data.result?.length >= ${LEADS - 1}) globalThis.readAt = performance.now();
    });
  }
}`;

it('lead list', async () => {
  await signInOffline();
  storedEntries.set('outcall_followups_cache', JSON.stringify(many(LEADS * 4, followup)));
  const app = await openApp();
  const { page } = app;
  await app.fillTable('local_outcall.db', 'outcall_customers', many(LEADS, lead));
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const figures: Figure[] = [];
  const add = (what: string, limit: number | undefined, ms: Figure['ms']) =>
    figures.push({ what, limit, ms });

  await page.addInitScript(NOTE_READ);
  // The first opening brings the table up to date.
  await app.start('/outcall-list', page.getByRole('article').first());
  await app.start('/profile', page.getByRole('tab', { name: '客户' }));
  const opened = await app.until(cardsHave('线索门头', 20), async () => {
    await page.keyboard.press('Shift');
    await page.evaluate(
      "history.pushState(null, '', '/outcall-list'); dispatchEvent(new PopStateEvent('popstate'))",
    );
  });
  add(
    'opened: 20 cards after the leads were read',
    1000,
    await page.evaluate<number>('seen.shownAt - readAt'),
  );
  add('opened: 20 cards, the whole wait', undefined, opened);

  const box = page.getByRole('searchbox');
  const [keys, searches, filters, turns, changes] = many(5, (): number[] => []);
  for (const digit of ['1', '2', '3']) {
    const type = async (times: number[], shown: string) => {
      await box.fill('门头 4');
      await app.rest();
      times.push(await app.until(shown, () => page.keyboard.press(digit)));
    };
    await type(keys!, `document.querySelector('[role=searchbox]').value === '门头 4${digit}'`);
    await type(
      searches!,
      `${cardsHave(`门头 4${digit}`)} && document.body.textContent.includes('共 111 家')`,
    );
  }
  add('a key stroke in the search box', 100, keys!);
  add('a search', 200, searches!);
  await box.fill('');

  await button('筛选').tap();
  let chosen = '客户状态';
  for (const status of STATUSES) {
    await button(chosen).first().tap();
    await app.rest();
    filters!.push(await app.until(cardsHave(status), () => page.getByRole('radio', { name: status }).tap()));
    await app.rest();
    chosen = status;
  }
  add('a filter', 200, filters!);
  await button('清空筛选').tap();

  for (const number of [2, 3, 4]) {
    await app.rest();
    await button('下一页').scrollIntoViewIfNeeded();
    await app.rest();
    turns!.push(
      await app.until(`document.body.textContent.includes('第 ${number} / ')`, () => button('下一页').tap()),
    );
  }
  add('a page turn', 200, turns!);

  await button('状态').first().tap();
  for (const status of ['已入市', '未续约合同', '未入市']) {
    await app.rest();
    changes!.push(await app.until(cardsHave(status, 1), () => button(status).last().tap()));
  }
  add('a status on its card', 100, changes!);
  printFigures(
    `Lead list, ${LEADS} leads, ${LEADS * 4} follow-ups, processor ${SLOWER} times slower`,
    figures,
  );
});

it('import and batch edit', async () => {
  await signInOffline();
  const uri = `${cacheFolder}leads.xlsx`;
  const rows = many(LEADS, lead).map(({ name, phone, address }) => [name, phone, address, 40_000]);
  await writeBytes(
    uri,
    await writeSpreadsheet([{ name: '名单', rows: [['名称', '电话', '地址', '月电量'], ...rows] }]),
  );
  documentDialog.picks = [{ uri, name: 'leads.xlsx', type: '', size: 1 }];
  const list = new LeadList();
  const batch = new LeadBatch(list);
  const imported = await timed(() => new LeadTransfer(list).handleLeadImport('group'), 1);
  const { leads } = list.current();
  leads.slice(0, 1000).forEach(batch.toggle);
  const edit = () => {
    const writing = batch.handleBatchEditLeads('region', '和田');
    shownAlerts.at(-1)!.buttons!.at(-1)!.onPress!();
    return writing;
  };
  printFigures('Leads in Node.js, offline', [
    { what: `import of ${leads.length} rows`, limit: 5000, ms: imported },
    {
      what: 'batch edit of 1000',
      limit: 2000,
      ms: await timed(edit, 1),
    },
  ]);
});
