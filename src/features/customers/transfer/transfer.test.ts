import { utils, write } from '@e965/xlsx';
import { people, teams } from '~server/company/seed/people';
import { beforeEach, describe, expect, it, vi } from 'vitest';

import { cellDigits, readSpreadsheet, recordsOf, writeSpreadsheet } from '@/core/exchange/spreadsheet';
import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { documentDialog } from '@/platform/documentPicker/index.node';
import { cacheFolder, readBytes, writeBytes } from '@/platform/fileSystem';
import { keyValueFaults } from '@/platform/keyValue/index.node';
import { shareSheet } from '@/platform/share/index.node';
import type { Customer } from '@/records/base/types';
import {
  addLocalCustomer,
  addLocalCustomers,
  addLocalVisit,
  deleteLocalCustomer,
  flushPendingCustomerOps,
  getLocalCustomers,
  type ImportOwner,
  readListedLines,
  readLocalCustomersRaw,
  rememberImportedLines,
  saveDraftCustomer,
  updateLocalCustomer,
} from '@/records/customers';
import { mergeCustomers } from '@/records/duplicates/merge';
import { addLocalOutcallCustomer } from '@/records/leads';
import { buildCustomerCopyText } from '@/records/vocabulary/copyText';

import { customerFrom, newCustomerForm } from '../form/customerFormState';
import { NO_FILTER } from '../list/filters/filter';
import { exportAll, exportShortSheet, matchesExportFilters } from './exporting';
import { downloadTemplate, importCustomers } from './importing';
import { TEMPLATE_TITLES } from './importRows';

const company = await companyForTests();
const ADMIN = '13900000001';
const ALL = new Set<string>();

let said: string[] = [];
const say = async (...texts: (string | undefined)[]) => said.push(texts.join('|')) > 0;
const alert = { showSuccess: say, showError: say, showWarning: say };

beforeEach(() => {
  said = [];
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

async function importFile(
  name: string,
  content: string | Uint8Array,
  owner: ImportOwner | null = { type: 'self' },
) {
  const uri = `${cacheFolder}picked`;
  await writeBytes(uri, typeof content === 'string' ? new TextEncoder().encode(content) : content);
  documentDialog.picks = [{ uri, name, type: '', size: 0 }];
  const askImportOwner = async () => owner;
  return importCustomers({ alert, userName: '王磊', askImportOwner, cover: async () => {}, reload() {} });
}

/** Returns the records as a file of the kind that `name` ends in. The first record must have all titles. */
async function contentAs(name: string, records: Record<string, string>[]): Promise<string | Uint8Array> {
  if (name.endsWith('.json')) return JSON.stringify(records);
  if (name.endsWith('.xlsx')) return writeSpreadsheet([{ name: '表', records }]);
  return [Object.keys(records[0]!), ...records.map((record) => Object.values(record))].join('\n');
}

const sharedBytes = () => readBytes(shareSheet.shared.at(-1)!.uri);
const sharedSheets = async () => readSpreadsheet(await sharedBytes());

describe('in the offline edition', () => {
  beforeEach(() => setAppMode('offline'));

  it('imports a CSV with normalised dates and multi-line notes, skipping rows without a name', async () => {
    const csv = [
      '门头名称,电话,用电户号,备注,签约日期,续约日期,预约时间,峰价,峰价(元),纬度,经度,是否需要绿电,计价方式,客户状态,月用量',
      '天山酒店,13800138000,007,"一,二\n三",2026/3/31,年底,9:30,1,0.5, 39.47 ,东, YES ,一口价,竞品签约,3万度',
      '',
      ',13800138001',
    ];
    expect(await importFile('名单.CSV', csv.join('\r\n'))).toMatchObject({
      successCount: 1,
      errorCount: 0,
      unnamedCount: 1,
    });
    const [customer] = await getLocalCustomers();
    expect(customer).toMatchObject({
      phone: '13800138000',
      account_number: '007',
      notes: '一,二\n三',
      contract_date: '2026-03-31',
      renewal_date: '年底',
      follow_up_time: '09:30',
      peak_price: '0.5',
      latitude: 39.47,
      needs_green_power: true,
      pricing_mode: 'fixed',
      status: '竞品已签约',
      monthly_volume: '3',
      visit_type: '实地拜访',
      created_by: '王磊',
      wechat: '',
    });
    expect(customer).not.toHaveProperty('longitude');
  });

  it.each([
    ['12:30 PM', '12:30'],
    ['12:05 AM', '00:05'],
    ['下午3点', '15:00'],
  ])('reads the dates in all date columns, and the time %s', async (time, written) => {
    const days = TEMPLATE_TITLES.filter((title) => title.endsWith('日期'));
    const row = ['甲', ...days.map(() => '2026/3/1'), time];
    await importFile('a.csv', [['门头名称', ...days, '预约时间'], row].join('\n'));
    const [customer] = await getLocalCustomers();
    expect(Object.values(customer!).filter((value) => value === '2026-03-01')).toHaveLength(days.length);
    expect(customer!.follow_up_time).toBe(written);
  });

  it('imports workbooks with translated values, and JSON under Chinese or internal field names', async () => {
    const records = [
      {
        门头名称: '甲',
        电话: 13800000000,
        客户状态: '竞品签约',
        拜访类型: 'phone',
        峰价: 0.3675,
        '峰价(元)': 1,
      },
      { 联系人: '乙', 客户状态: '随便', 拜访类型: '首次拜访' },
    ];
    await importFile('a.xlsx', await writeSpreadsheet([{ name: '表', records }]));
    const customers = [
      { shop_sign_name: '丙', 门头名称: '否', phone: 13800000001, remark: '注', green_power_percent: 0 },
    ];
    await importFile('a.json', JSON.stringify({ customers }));
    expect(await getLocalCustomers()).toMatchObject([
      { phone: '13800000000', status: '竞品已签约', visit_type: '电话拜访', peak_price: '0.3675' },
      { shop_sign_name: '', contact_name: '乙', status: '待跟进', visit_type: '实地拜访' },
      {
        shop_sign_name: '丙',
        phone: '13800000001',
        notes: '注',
        green_power_percent: '0',
        status: 'pending',
        visit_type: 'onsite',
      },
    ]);
  });

  it.each(['a.csv', 'a.xlsx', 'a.json'])(
    'recognises signed customers in %s, and reports unknown statuses',
    async (name) => {
      const records = ['已签约', '已成交', '暂存', '谈着', ''].map((word) => ({
        门头名称: '甲',
        客户状态: word,
      }));
      expect(await importFile(name, await contentAs(name, records))).toMatchObject({
        successCount: 5,
        unknownStatuses: ['谈着'],
      });
      expect((await getLocalCustomers()).map(({ status }) => status)).toEqual([
        '我方已签约',
        '我方已签约',
        '暂存',
        '待跟进',
        name === 'a.json' ? 'pending' : '待跟进',
      ]);
    },
  );

  it.each(['a.csv', 'a.xlsx', 'a.json'])(
    'keeps the creator named in %s, or else enters the importing user',
    async (name) => {
      const records = ['李娜', ''].map((creator) => ({ 门头名称: '甲', 录入人: creator }));
      await importFile(name, await contentAs(name, records));
      expect((await getLocalCustomers()).map(({ created_by }) => created_by)).toEqual(['李娜', '王磊']);
    },
  );

  it('leaves the status codes of older records as they are', async () => {
    const records = ['signed', 'lost'].map((status) => ({ shop_sign_name: '甲', status }));
    expect(await importFile('a.json', JSON.stringify(records))).toMatchObject({ unknownStatuses: [] });
    expect((await getLocalCustomers()).map(({ status }) => status)).toEqual(['signed', 'lost']);
  });

  it.each(['a.csv', 'a.xlsx', 'a.json'])(
    'finds names and phone numbers in %s under other titles, and rejects lists without names',
    async (file) => {
      const names = async (...records: Record<string, string>[]) => {
        const known = (await getLocalCustomers()).length;
        const { successCount, errorCount, reason } = (await importFile(
          file,
          await contentAs(file, records),
        ))!;
        const added = (await getLocalCustomers()).slice(known);
        expect([added.length, errorCount]).toEqual([successCount, 0]);
        return reason ?? added.map((one) => (one.shop_sign_name || one.company_name) + one.phone!).join();
      };
      expect(await names({ 电话: '1', 客户名称: '甲' }, { 电话: '2', 客户名称: '乙' })).toBe('甲1,乙2');
      expect(await names({ 名称: '丙', 联系电话: '3' }, { 名称: '庚', 手机号: '4' })).toBe('丙3,庚4');
      expect(await names({ 客户名称: '否', 名称: '否', 门头名称: '丁' })).toBe('丁');
      expect(await names({ 工商全称: '戊公司', 电话: '1' })).toBe('戊公司1');
      expect(await names({ '户名（全称）': '辛公司', 电话: '5' }, { 店名: '壬', 电话: '6' })).toBe(
        '辛公司5,壬6',
      );
      expect(await names({ 用户名称: '癸', 电话: '7' }, { 单位: '子', 电话: '8' })).toBe('癸7,子8');
      expect(await names({ 店名: '丑', 单位: '丑公司' }, { 店名: '寅', 单位: '万度' })).toBe('丑,寅');
      const companies = (await getLocalCustomers()).map(({ company_name }) => company_name);
      expect(companies.slice(-2)).toEqual(['丑公司', '']);
      expect(await names({ 联系人: '己', 电话: '1' })).toBe('没有找到客户名称所在的列');
    },
  );

  it.each(['a.csv', 'a.xlsx', 'a.json'])(
    'uses the company name from %s if there is no shop name, and skips summary rows',
    async (name) => {
      const line = (number: string, sign: string, company: string, phone = '') => ({
        序号: number,
        门头名称: sign,
        工商全称: company,
        电话: phone,
      });
      const records = [
        line('1', '', '昆仑商贸有限公司', '1'),
        line('2', '合计划商贸', '', '2'),
        line('共计3家', '天山宾馆', '', '2'),
        line('3', '', ''),
        line('', '小 计：', '', '2'),
        line('合计', '2户', '', '2'),
        line('疏附县 汇总', '', '', '2'),
        line('疏附县小计', '8所', ''),
        line('', '以上共2户', ''),
        line('【东片】', '', ''),
        line('', '【西片】', ''),
        line('', '', '', '总计'),
        line('制表人：王磊', '', '', '审核人：李娜'),
        line('', '注：以上均已签约', ''),
      ];
      expect(await importFile(name, await contentAs(name, records))).toMatchObject({
        successCount: 3,
        unnamedCount: 0,
        unread: [],
      });
      expect((await getLocalCustomers()).map(({ shop_sign_name }) => shop_sign_name)).toEqual([
        '昆仑商贸有限公司',
        '合计划商贸',
        '天山宾馆',
      ]);
    },
  );

  it.each(['a.csv', 'a.xlsx', 'a.json'])(
    'reads %s with unusual column titles, and reports the columns it ignores',
    async (name) => {
      const titles = [
        '＊客户 名称',
        '联系人姓名：',
        '联系电话',
        '手机',
        '详细地址（必填）',
        '月用电量（度）',
        '月用量（万度）',
        '合同价格',
        '峰价(元/兆瓦时)',
        '爱好',
      ];
      const records = [
        ['甲', '古丽', '', '13800138001', '人民路1号', '5000', '', '0.36元/度', '350', '钓鱼'],
        ['乙', '艾力', '0998-2512345', '13800138002', '人民路2号', '', '12.5', '', '', ''],
      ].map((cells) => Object.fromEntries(titles.map((title, at) => [title, cells[at]!])));
      expect(await importFile(name, await contentAs(name, records))).toMatchObject({
        successCount: 2,
        unread: ['峰价(元/兆瓦时)', '爱好'],
      });
      expect(await getLocalCustomers()).toMatchObject([
        {
          contact_name: '古丽',
          phone: '13800138001',
          address: '人民路1号',
          monthly_volume: '0.5',
          contract_price: '0.36',
          peak_price: '',
        },
        { contact_name: '艾力', phone: '0998-2512345', address: '人民路2号', monthly_volume: '12.5' },
      ]);
    },
  );

  it.each([
    [
      '月用电量(度)',
      '约5000|2000多|500-600|1500度左右|3-5万|8000-1万|每月1.2万度|3千|不清楚',
      '0.5|0.2|0.05|0.15|3|0.8|1.2|3千度|不清楚',
    ],
    ['月用电量(万度)', '约20|3-5|1500度|12', '20|3|0.15|12'],
  ])('converts approximate usage figures by the unit of their column: %s', async (title, told, taken) => {
    const lines = told.split('|').map((usage, at) => `${at}号店,${usage}`);
    await importFile('a.csv', [`门头名称,${title}`, ...lines].join('\n'));
    const volumes = (await getLocalCustomers()).map(({ monthly_volume }) => monthly_volume);
    expect(volumes.join('|')).toBe(taken);
  });

  it('imports the first visible sheet of a workbook, and reports the others', async () => {
    const book = utils.book_new();
    for (const county of ['选项', '喀什市', '疏勒县', '莎车县'])
      utils.book_append_sheet(book, utils.aoa_to_sheet([['客户名称'], [`${county}供销社`]]), county);
    utils.book_append_sheet(book, utils.aoa_to_sheet([]), 'Sheet5');
    utils.book_set_sheet_visibility(book, 0, 1);
    const list = new Uint8Array(write(book, { type: 'buffer', bookType: 'xlsx' }) as Uint8Array);
    expect(await importFile('a.xlsx', list)).toMatchObject({
      successCount: 1,
      unreadSheets: ['疏勒县', '莎车县'],
    });
    expect(await getLocalCustomers()).toMatchObject([{ shop_sign_name: '喀什市供销社' }]);
  });

  it('re-importing a list fills empty fields, without duplicating or overwriting customers', async () => {
    const list = (titles: string) =>
      `${titles}\n甲,139 0998 0001,人民路1号,有意向\n乙,2,人民路2号,有意向\n丙,3,人民路3号,有意向`;
    expect(await importFile('a.csv', list('门头名称,电话,地点,进度'))).toMatchObject({
      unread: ['地点', '进度'],
    });
    const [, second] = await getLocalCustomers();
    await updateLocalCustomer(second!.id, { remark: '去过', status: '我方已签约' });
    const again = list('客户名称,手机,详细地址,客户状态').replace('139 0998 0001', '+8613909980001');
    for (const completedCount of [3, 0])
      expect(await importFile('a.csv', again)).toMatchObject({
        successCount: 0,
        completedCount,
        skippedCount: 3 - completedCount,
      });
    expect(await getLocalCustomers()).toMatchObject([
      { shop_sign_name: '甲', phone: '139 0998 0001', address: '人民路1号' },
      { shop_sign_name: '乙', address: '人民路2号', remark: '去过', status: '我方已签约' },
      { shop_sign_name: '丙', phone: '3', address: '人民路3号' },
    ]);
  });

  it('re-importing a list recognises customers that were corrected or merged since', async () => {
    const old = ['老张宾馆,1,人民路 1号', '机井,2,依玛乡4村', '马记茶庄,3,滨河路2号', '老马茶叶店,4,滨河路'];
    const take = (...lines: string[]) => importFile('a.csv', ['客户名称,电话,地址', ...lines].join('\n'));
    await take(...old);
    const [inn, well, teahouse, double] = await getLocalCustomers();
    await updateLocalCustomer(inn!.id, { shop_sign_name: '天缘大酒店', phone: '5', address: '文化路9号' });
    await updateLocalCustomer(well!.id, { phone: '' });
    expect(await mergeCustomers(teahouse!.id, double!.id)).toBe(true);
    const tidied = old.map((line) => line.replace(' ', ''));
    expect(await take(...tidied, '机井,6,依玛乡4村')).toMatchObject({
      successCount: 1,
      completedCount: 0,
      differing: [],
    });
    expect(await getLocalCustomers()).toMatchObject([
      { shop_sign_name: '天缘大酒店', phone: '5' },
      { shop_sign_name: '机井', phone: '' },
      { shop_sign_name: '马记茶庄' },
      { shop_sign_name: '机井', phone: '6' },
    ]);
  });

  it('recognises a company in another list after its shop name was changed', async () => {
    await importFile('a.csv', '客户名称,电话,地址\n天缘有限公司,1,人民路1号');
    const [company] = await getLocalCustomers();
    await updateLocalCustomer(company!.id, { shop_sign_name: '昆仑宾馆' });
    expect(await importFile('b.csv', '客户名称,电话\n天缘有限公司,1')).toMatchObject({ successCount: 0 });
  });

  it("doesn't treat a draft of changes as a second customer, in imports or exports", async () => {
    const shop = { shop_sign_name: '新华书店', phone: '1', address: '人民路16号' };
    const { id } = await addLocalCustomer(shop);
    await saveDraftCustomer({ ...shop, id, phone: '2' });
    const take = (line: string) => importFile('a.csv', `客户名称,电话,地址,法人姓名,微信\n${line}`);
    expect(await take('新华书店,3,人民路16号,古丽')).toMatchObject({ completedCount: 1 });
    expect(await take('新华书店,2,人民路16号,,gl1')).toMatchObject({ completedCount: 1 });
    const stored = await readLocalCustomersRaw();
    expect(stored).toMatchObject([{ id, legal_person_name: '古丽', wechat: 'gl1' }, { draft_of: id }]);

    for (const exporting of [() => exportShortSheet(alert, ALL), () => exportAll(alert, ALL, NO_FILTER)]) {
      await exporting();
      expect(recordsOf((await sharedSheets())[0])).toHaveLength(1);
    }
    await exportAll(alert, new Set([stored[1]!.id]), NO_FILTER);
    expect(recordsOf((await sharedSheets())[0])).toMatchObject([{ 电话: { text: '2' } }]);
    const backup = JSON.stringify({ customers: stored });
    expect(await importFile('a.json', backup)).toMatchObject({ successCount: 0, skippedCount: 1 });
  });

  it("re-importing a list doesn't bring back duplicates that were merged or deleted", async () => {
    const shops = ['天缘大酒店,老张,1', '天缘大酒店,会计,1', '胡杨幼儿园,园长,2', '胡杨幼儿园,电工,2'];
    const list = ['客户名称,联系人,电话', ...shops].join('\n');
    await importFile('a.csv', list);
    const [hotel, hotelAgain, , schoolAgain] = await getLocalCustomers();
    expect(await mergeCustomers(hotel!.id, hotelAgain!.id)).toBe(true);
    await deleteLocalCustomer(schoolAgain!.id);
    expect(await importFile('a.csv', list)).toMatchObject({ successCount: 0, skippedCount: 4 });
    expect(await importFile('a.csv', `${list}\n胡杨幼儿园,食堂,2`)).toMatchObject({ successCount: 1 });
  });

  it('fills in nothing if only phone and address match but the name differs', async () => {
    const fields = { shop_sign_name: '张记烤鱼', phone: '1', address: '湖滨路3号' };
    await addLocalCustomer(fields);
    const result = await importFile('a.csv', '客户名称,电话,地址,户号\n源泉水产有限公司,1,湖滨路3号,65');
    expect(result).toMatchObject({ skippedCount: 1, differing: [expect.stringContaining('张记烤鱼')] });
    const [customer] = await getLocalCustomers();
    expect(customer).toMatchObject(fields);
    expect(customer).not.toHaveProperty('account_number');
    const typedOver = `客户ID,门头名称,电话,联系人\n${customer!.id},张记火锅,1,古丽`;
    await importFile('a.csv', typedOver);
    expect(await importFile('a.csv', typedOver)).toMatchObject({ completedCount: 0, skippedCount: 1 });
  });

  it('re-importing a list matches each branch and meter separately, and adds new ones', async () => {
    const told = async (titles: string, ...lines: string[]) => {
      const { successCount, completedCount } = (await importFile('a.csv', [titles, ...lines].join('\n')))!;
      return [successCount, completedCount];
    };
    const branches = ['天山超市,3,A路,', '天山超市,3,B路,', '天山超市,3,C路,1', '天山超市,3,C路,2'];
    expect(await told('门头名称,电话,地点,表', ...branches)).toEqual([4, 0]);
    expect(await told('门头名称,电话,地址,户号', ...branches)).toEqual([0, 4]);
    expect(await told('门头名称,电话,地址,户号', ...branches, '天山超市,3,C路,3')).toEqual([1, 0]);
    // The same meter identifies the shop, even if its number and address have been corrected.
    expect(await told('门头名称,电话,地址,户号', '天山超市,4,C路5号,2')).toEqual([0, 0]);
    expect(await told('门头名称,电话,地址', '天山超市,3,喀什市A路')).toEqual([0, 0]);
    const unmetered = ['天山超市,3,D路,无', '天山超市,3,E路,无'];
    expect(await told('门头名称,电话,地址,户号', unmetered[0]!)).toEqual([1, 0]);
    expect(await told('门头名称,电话,地址,户号', ...unmetered)).toEqual([1, 0]);
    const stored = (await getLocalCustomers()).map(
      ({ address, account_number }) => `${address}${account_number}`,
    );
    expect(stored).toEqual(['A路', 'B路', 'C路1', 'C路2', 'C路3', 'D路无', 'E路无']);
  });

  it('re-importing applies a corrected status, except to customers visited or changed since', async () => {
    const list = (...words: string[]) =>
      ['门头名称,电话,客户状态', ...words.map((word, at) => `客户${at},${at},${word}`)].join('\n');
    await importFile('a.csv', list('已签', '不需要', '无意向', ''));
    const [, seen, revived] = await getLocalCustomers();
    await addLocalVisit(seen!.id, { visit_date: '2026-12-29', visit_type: '电话拜访' });
    await updateLocalCustomer(revived!.id, { status: '待跟进' });
    await importFile('a.csv', list('我方已签约', '无意向', '无意向', ''));
    const statuses = (await getLocalCustomers()).map(({ status }) => status);
    expect(statuses).toEqual(['我方已签约', '待跟进', '待跟进', '待跟进']);
  });

  it('applies merged cells to every row they span, without duplicates on re-import', async () => {
    const sheet = utils.aoa_to_sheet([
      ['客户名称', '电话', '地址', '户号'],
      ['王强', 13800138000, '依玛乡4村', 6501],
      [null, null, null, 6502],
      ['胡杨渔场', 13800138001, null, 6503],
    ]);
    sheet['!merges'] = ['A2:A3', 'B2:B3', 'C2:C9'].map(utils.decode_range);
    const list = new Uint8Array(
      write(utils.book_new(sheet), { type: 'buffer', bookType: 'xls' }) as Uint8Array,
    );
    expect(await importFile('a.xls', list)).toMatchObject({ successCount: 3 });
    const [address, phone] = ['依玛乡4村', '13800138000'];
    expect(await getLocalCustomers()).toMatchObject([
      { shop_sign_name: '王强', phone, address, account_number: '6501' },
      { shop_sign_name: '王强', phone, address, account_number: '6502' },
      { shop_sign_name: '胡杨渔场', address, account_number: '6503' },
    ]);
    expect(await importFile('a.xls', list)).toMatchObject({ successCount: 0, errorCount: 0 });
  });

  it('reads a list with a heading, two title rows and section headings', async () => {
    const sheet = utils.aoa_to_sheet([
      ['2026年底客户名单'],
      ['客户名称', '联系方式', null, '状态'],
      [null, '联系人', '电话'],
      ['一、喀什市'],
      ['甲厂', '古丽', 13800138000, '已签约'],
      ['二、疏勒县'],
      ['乙厂', '艾力', 13800138001],
      ['丙厂'],
      ['丁厂', '古丽'],
    ]);
    sheet['!merges'] = ['A1:D1', 'A2:A3', 'B2:C2', 'D2:D3', 'A4:D4', 'A6:C6', 'D5:D7', 'B8:C8', 'B9:C9'].map(
      utils.decode_range,
    );
    const list = new Uint8Array(
      write(utils.book_new(sheet), { type: 'buffer', bookType: 'xlsx' }) as Uint8Array,
    );
    expect(await importFile('a.xlsx', list)).toMatchObject({ successCount: 4, unread: [] });
    expect(await getLocalCustomers()).toMatchObject([
      { shop_sign_name: '甲厂', contact_name: '古丽', phone: '13800138000', status: '我方已签约' },
      { shop_sign_name: '乙厂', contact_name: '艾力', phone: '13800138001', status: '我方已签约' },
      { shop_sign_name: '丙厂' },
      { shop_sign_name: '丁厂', contact_name: '古丽', phone: '' },
    ]);
  });

  it("doesn't mistake a customer with only a merged name cell for a heading", async () => {
    const sheet = utils.aoa_to_sheet([['客户名称', null, '电话'], ['甲厂', null, 1], ['乙厂']]);
    sheet['!merges'] = ['A1:B1', 'A2:B2', 'A3:B3'].map(utils.decode_range);
    const list = write(utils.book_new(sheet), { type: 'buffer', bookType: 'xlsx' }) as Uint8Array;
    expect(await importFile('a.xlsx', new Uint8Array(list))).toMatchObject({ successCount: 2 });
  });

  it.each([
    ['below a title that spans two columns', '客户名称,联系方式,\n,姓名,电话\n甲,古丽,13800138000'],
    ['below a row of headings', '客户,,合同\n客户名称,电话,合同价格\n甲,13800138000,0.4'],
    ['further down, in another order', '客户名称,联系人,电话\n甲,古丽,1\n客户名称,电话,联系人\n乙,2,艾力'],
  ])('rejects a list with a second row of column titles %s', async (_, list) => {
    expect(await importFile('a.csv', list)).toMatchObject({
      errors: ['导入失败，请检查文件格式（列名不止一行，请整理为一行）'],
    });
  });

  it('accepts cells whose text is also a column title', async () => {
    const rows = ['客户名称|拜访类型|备注', '甲|电话|微信', '|电话', '备注|以上均已签约'].map((row) =>
      row.split('|'),
    );
    const list = await writeSpreadsheet([{ name: '表', rows }]);
    expect(await importFile('a.xlsx', list)).toMatchObject({ successCount: 2 });
  });

  it('skips column titles that are repeated on each page', async () => {
    await importFile('a.csv', '客户名称,电话,\n甲,1\n客户名称,电话\n乙,2');
    expect(await getLocalCustomers()).toMatchObject([{ shop_sign_name: '甲' }, { shop_sign_name: '乙' }]);
  });

  it('keeps the meter numbers, note and status that the user has entered', async () => {
    const { id } = await addLocalCustomer({
      ...{ shop_sign_name: '甲', phone: '1', account_number: '11,12', remark: '去过', status: '有意向' },
    });
    expect(await importFile('a.csv', '门头名称,电话\n甲,1')).toMatchObject({ skippedCount: 1 });
    await importFile('a.csv', '门头名称,电话,户号,备注,联系人\n甲,1,11,老客户,古丽');
    expect(await getLocalCustomers()).toMatchObject([
      { id, account_number: '11,12', remark: '去过', status: '有意向', contact_name: '古丽' },
    ]);
    expect((await getLocalCustomers())[0]!.notes).toBeUndefined();
  });

  it('distinguishes customers of the same name by phone, address, meter and contact', async () => {
    const titles = '门头名称,电话,地址,用电户号,联系人';
    const list = [
      ...['人民医院,1,疏勒县', '人民医院,2,疏附县', '人民医院', '乙,,人民路3号'],
      ...['丙,3,人民路4号,1', '丙,3,人民路4号,1', '丙,3,人民路4号,2'],
      // Two shops of a company in one house.
      ...['丁,4,人民路5号,,古丽', '丁,4,人民路5号,,买买提'],
    ];
    const all = [titles, ...list].join('\n');
    expect(await importFile('a.csv', all)).toMatchObject({ successCount: 8, skippedCount: 1 });
    expect(await importFile('a.csv', all)).toMatchObject({ successCount: 0, skippedCount: 9 });
  });

  it.each([
    ['a.json', '[{"门头名称":"甲"},', ''],
    ['a.json', '[{"门头名称":"甲"},null]', '（记录不是对象）'],
    ['a.csv', '客户名单\n门头名称\n甲', '（第一行没有模板中的列名）'],
    ['a.csv', '门头名称', '（CSV 文件没有数据行，请先填写数据后导入）'],
    ['a.csv', '门头名称,户号\n甲,6.50108E+12', '（长号码已变成 6.50108E+12，请重新填写并另存为 xlsx）'],
    ['a.xlsx', 'GIF89a\nxyz', '（第一行没有模板中的列名）'],
    ['a.csv', Uint8Array.of(0xc3, 0xc5, 0xcd, 0xb7, 0x0a, 0x61), '（CSV 请用 UTF-8 编码另存）'],
  ])('imports nothing from an invalid %s (%#)', async (name, content, advice) => {
    const errors = [`导入失败，请检查文件格式${advice}`];
    expect(await importFile(name, content)).toEqual({ successCount: 0, errorCount: 1, errors });
    expect(await getLocalCustomers()).toEqual([]);
  });

  it('the import template starts with the name column and contains no data', async () => {
    await downloadTemplate(alert);
    const bytes = await sharedBytes();
    expect([bytes[0], (await sharedSheets())[0].rows[0]![0]!.text]).toEqual([0xef, '门头名称']);
    expect(await importFile('客户导入模板.csv', bytes)).toMatchObject({ successCount: 0, errorCount: 1 });
  });

  it("reports every row as failed when the customers can't be stored", async () => {
    keyValueFaults.fail = (operation) => operation === 'set';
    expect(await importFile('a.csv', '门头名称,电话\n\n甲\n,1\n乙')).toEqual({
      successCount: 0,
      errorCount: 2,
      errors: ['导入失败: 第 2 行', '导入失败: 第 4 行'],
    });
  });

  it('reports success if the customers were stored, even if their source rows were not', async () => {
    let isStored = false;
    keyValueFaults.fail = (operation, key) => {
      isStored ||= operation === 'set' && key === 'local_customers';
      return isStored && operation === 'get';
    };
    expect(await importFile('a.csv', '门头名称\n甲')).toMatchObject({ successCount: 1, errorCount: 0 });
  });

  it('exports filtered customers with visits and leads, and re-imports them unchanged', async () => {
    const fields = {
      shop_sign_name: '=天山酒店',
      phone: '13800138000',
      account_number: '007',
      status: '我方已签约',
      latitude: 39.47,
      pricing_mode: 'fixed',
      contract_price: '0.35',
      monthly_volume: '1200',
      competitor_price: '约20万',
      contract_date: '2026-03-31',
      needs_green_power: true,
    };
    const [kept] = await addLocalCustomers([
      { ...fields, needs_green_power: 1, remark: '一\n二', peak_price: 0.5 },
      { shop_sign_name: '天山餐厅' },
      { shop_sign_name: '别家' },
    ]);
    await addLocalVisit(kept!.id, { visitType: '电话拜访', visitDate: '2026-03-01' });
    await addLocalVisit(kept!.id, { visitType: '状态', visitDate: '2026-03-02' });
    await addLocalOutcallCustomer({ name: '线索甲', follow_up_tag: '["已报价","重点跟进"]' });
    await exportAll(alert, ALL, { ...NO_FILTER, keyword: '天山' });

    const [list, summary, leads] = await sharedSheets();
    const column = (title: string) => recordsOf(list).map((record) => cellDigits(record[title]));
    expect(['现场拜访次数', '电话拜访次数', '最后拜访时间', '峰价(元)'].map(column)).toEqual([
      ['0', '0'],
      ['1', '0'],
      ['2026-03-01', '未拜访'],
      ['', ''],
    ]);
    expect(column('创建时间')[0]).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d$/);
    expect(summary!.rows[4]!.map(({ value }) => value)).toEqual(['已签约', 1, '50.0%']);
    expect([list, leads!].map(({ name, rows }) => [name, rows.length])).toEqual([
      ['客户列表', 3],
      ['线索客户', 2],
    ]);
    expect(recordsOf(leads!)[0]).toMatchObject({ 标签: { value: '已报价、重点跟进' } });

    const cells = recordsOf(list)[0]!;
    expect(
      ['合同价格', '月用量', '竞品价格', '电话', '用电户号'].map((title) => cells[title]?.value),
    ).toEqual([0.35, 1200, '约20万', '13800138000', '007']);

    const content = await sharedBytes();
    for (const { id } of await getLocalCustomers()) await deleteLocalCustomer(id);
    expect(await importFile('back.xlsx', content)).toMatchObject({ unread: [], unreadSheets: [] });
    expect((await getLocalCustomers())[0]).toMatchObject({ ...fields, notes: '一\n二' });
  });

  it('re-imports the short export', async () => {
    const fields = {
      company_name: '昆仑商贸',
      address: '人民路1号',
      contact_name: '古丽',
      phone: '13800138000',
      legal_person_phone: '13800138001',
      pricing_mode: 'fixed',
      contract_price: '0.35',
      monthly_volume: '12',
      contract_process: '已盖章',
    };
    const { id } = await addLocalCustomer(fields);
    await exportShortSheet(alert, ALL);
    await deleteLocalCustomer(id);
    expect(await importFile('back.xlsx', await sharedBytes())).toMatchObject({ successCount: 1, unread: [] });
    expect(await getLocalCustomers()).toMatchObject([{ ...fields, shop_sign_name: '昆仑商贸' }]);
  });

  it("a branch added by copying a row never gets the first branch's position, even on re-import", async () => {
    const place = { latitude: 39.47, longitude: 75.98 };
    const { id } = await addLocalCustomer({
      shop_sign_name: '天缘',
      phone: '1',
      address: 'A路1号',
      ...place,
    });
    const lines = ['A路1号', 'B路2号'].map((address) => `${id},天缘,1,${address},39.47,75.98`);
    for (let time = 0; time < 2; time++)
      await importFile('a.csv', ['客户ID,门头名称,电话,地址,纬度,经度', ...lines].join('\n'));
    const places = (await getLocalCustomers()).map(({ address, latitude }) => [address, latitude]);
    expect(Object.fromEntries(places)).toEqual({ A路1号: 39.47, B路2号: undefined });
  });

  it('re-importing an export recognises corrected rows, and adds a copied one as a new branch', async () => {
    const shop = { company_name: '天缘有限公司', phone: '1', address: '文化路21号' };
    const stored = await addLocalCustomers([
      { ...shop, shop_sign_name: '天缘酒店', account_number: '6.50108E+12' },
      { ...shop, shop_sign_name: '天缘餐厅', remark: '去过' },
      { shop_sign_name: '东湖洗车行', phone: '2' },
    ]);
    await exportShortSheet(alert, ALL);
    expect(await importFile('a.xlsx', await sharedBytes())).toMatchObject({ skippedCount: 3 });
    await exportAll(alert, ALL, NO_FILTER);
    const [first, ...others] = recordsOf((await sharedSheets())[0]).map((record) =>
      Object.fromEntries(Object.entries(record).map(([title, cell]) => [title, cell!.text])),
    );
    const corrected = { ...first, 门头名称: '天缘大酒店', 工商全称: '天缘酒店有限公司' };
    // The copied line still has the ID of the original and, in the sorted sheet, comes before it.
    const branch = { ...others[1], 电话: '3' };
    const records = [corrected, branch, ...others];
    expect(await importFile('a.xlsx', await writeSpreadsheet([{ name: '表', records }]))).toMatchObject({
      successCount: 1,
      skippedCount: 3,
    });
    expect(await getLocalCustomers()).toMatchObject([
      ...stored,
      { shop_sign_name: '东湖洗车行', phone: '3' },
    ]);
  });

  it('fills in a missing fixed price, and still exports it after a time-of-use price is added', async () => {
    await addLocalCustomer(customerFrom({ ...newCustomerForm(), shopSignName: '天山酒店', phone: '1' }));
    await importFile('a.csv', '门头名称,合同价格\n天山酒店,0.385');
    await importFile('b.csv', '门头名称,电话,峰价(元)\n天山酒店,1,0.6');
    for (const exporting of [() => exportShortSheet(alert, ALL), () => exportAll(alert, ALL, NO_FILTER)]) {
      await exporting();
      const [record] = recordsOf((await sharedSheets())[0]);
      const price = record!.合同价格 ?? record!['一口价(元/度)'];
      expect([record!.计价方式!.text, price!.value]).toEqual(['一口价', 0.385]);
    }
    expect(buildCustomerCopyText((await getLocalCustomers())[0])).toContain('定价模式：一口价');
  });

  it('exports the selection regardless of the filter, and reports success only if shared', async () => {
    const [, chosen] = await addLocalCustomers([{ shop_sign_name: '甲' }, { shop_sign_name: '乙' }]);
    await exportAll(alert, new Set([chosen!.id]), { ...NO_FILTER, keyword: '甲' });
    expect((await sharedSheets()).map(({ rows }) => rows[1]?.[1]?.text)).toEqual(['乙', undefined]);
    await exportShortSheet(alert, ALL);
    shareSheet.available = false;
    await exportShortSheet(alert, ALL);
    expect(said).toEqual(['简约导出成功|已导出 2 条', '当前设备不支持文件分享']);
  });
});

it.each([
  [{ keyword: '0.35' }, true],
  [{ route: '喀什地区' }, false],
  [{ route: '疏勒县' }, true],
  [{ businessType: '未分类', visitType: '电话拜访' }, true],
  [{ time: '今日' }, true],
  [{ time: '自定义', customStartDate: '2020-01-01' }, false],
])('the export filter %j includes the customer: %s', (filter, isKept) => {
  const customer = {
    id: 'c',
    route: '喀什地区疏勒县',
    status: '我方已签约',
    contract_date: '2020-01-01',
    contract_price: 0.35,
    updatedAt: new Date().toISOString(),
  };
  expect(matchesExportFilters(customer, { ...NO_FILTER, ...filter })).toBe(isKept);
});

describe('in the network edition', () => {
  beforeEach(() => signInOnPhone(company, ADMIN));

  it('sends the rows as one batch, and counts all as failed when that is refused', async () => {
    const csv = '门头名称,工商全称,合同到期日期\n网上导入甲,,2026.3.31\n,网上导入乙公司\n合计';
    company.faults.answer('POST /api/v1/customers/import', 500);
    expect(await importFile('a.csv', csv)).toMatchObject({ successCount: 0, errorCount: 2 });
    company.faults.clear();
    expect(await importFile('a.csv', csv)).toMatchObject({ successCount: 2, errorCount: 0 });
    expect(await importFile('a.csv', csv)).toMatchObject({ successCount: 0, skippedCount: 2, errorCount: 0 });
    expect(await getLocalCustomers({ keyword: '网上导入甲' })).toMatchObject([
      { contract_expiry_date: '2026-03-31' },
    ]);
    expect(await getLocalCustomers({ keyword: '网上导入乙' })).toMatchObject([
      { shop_sign_name: '网上导入乙公司' },
    ]);
  });

  it.each<[string, ImportOwner]>([
    [ADMIN, { type: 'self' }],
    [people.wangLei, { type: 'user', userId: people.wangLei }],
  ])('imports each branch and meter of the same name once, for the account %s', async (phone, owner) => {
    const shops = [
      '沙县小吃,13811111111,人民东路,1',
      '沙县小吃,13822222222,解放北路,2',
      '沙县小吃,,解放北路,3',
    ];
    const csv = ['门头名称,电话,地址,用电户号', ...shops].join('\n');
    company.faults.answer('POST /api/v1/customers', 400, { code: 400, msg: '电话有误' }, 1);
    expect(await importFile('a.csv', csv, owner)).toMatchObject({
      successCount: 2,
      errorCount: 1,
      errors: ['沙县小吃 13811111111 人民东路 1：电话有误'],
    });
    expect(await importFile('a.csv', csv, owner)).toMatchObject({ successCount: 1, skippedCount: 2 });
    const corrected = csv.replace('13822222222', '13833333333');
    expect(await importFile('a.csv', corrected, owner)).toMatchObject({
      ...{ successCount: 0, skippedCount: 3 },
      differing: ['沙县小吃 13833333333 解放北路 2（已有：沙县小吃 13822222222 解放北路 2）'],
    });
    const found = await getLocalCustomers({ keyword: '沙县小吃' });
    expect(found.filter(({ ownerUserId }) => ownerUserId === phone)).toHaveLength(3);
  });

  it('reports an import as uncertain if the answer was lost, and as failed if it was never sent', async () => {
    const result = () => importFile('a.csv', '门头名称\n库车馕铺');
    company.faults.refuse('GET /api/v1/customers');
    const errors = ['客户列表加载失败，请检查网络'];
    expect(await result()).toEqual({ successCount: 0, errorCount: 1, errors });
    company.faults.clear();
    company.faults.dropAnswer('POST /api/v1/customers/import', 1);
    expect(await result()).toMatchObject({ successCount: 0, errorCount: 0, isInDoubt: true });
  });

  it('re-importing a list reports unknown statuses only for new customers', async () => {
    const list = '门头名称,客户状态\n和田玉器店,谈着';
    expect(await importFile('a.csv', list)).toMatchObject({ unknownStatuses: ['谈着'] });
    const longer = `${list}\n和田地毯厂,在谈`;
    expect(await importFile('a.csv', longer)).toMatchObject({ successCount: 1, unknownStatuses: ['在谈'] });
  });

  it("reports same-named branches that can't be assigned to a team", async () => {
    const csv = '门头名称,电话,地址\n兰州拉面,13811111111,人民东路\n兰州拉面,13822222222,解放北路';
    const [{ id: teamId }] = (await company.as(ADMIN).get('/api/v1/teams')).data;
    expect(await importFile('a.csv', csv, { type: 'team', teamId })).toMatchObject({
      successCount: 1,
      errors: ['兰州拉面 13822222222 解放北路：同名客户只能导入一个'],
    });
  });

  it('imports a customer listed twice only once, also on re-import', async () => {
    const csv = '门头名称,电话,地址\n双行超市,1,A路\n双行超市,1,A路';
    expect(await importFile('a.csv', csv)).toMatchObject({ successCount: 1, skippedCount: 1 });
    await eventually(async () => expect(await readListedLines()).toHaveLength(1));
    expect(await importFile('a.csv', csv)).toMatchObject({ successCount: 0, skippedCount: 2 });
  });

  it('identifies a row without a name by its phone number and address', async () => {
    const rows = [
      ['门头名称', '电话', '地址'],
      ['3村村委会', '13811111111', '3村'],
      ['', '13822222222', '3村'],
    ];
    expect(await importFile('a.xlsx', await writeSpreadsheet([{ name: '表', rows }]))).toMatchObject({
      successCount: 1,
      errors: ['13822222222 3村：缺少门头名称'],
    });
  });

  it("re-importing an export duplicates a colleague's customer only if another owner is chosen", async () => {
    await company.as(people.liNa).post('/api/v1/customers', { shopSignName: '同事的店', contactPhone: '1' });
    const all = await getLocalCustomers();
    const withoutIds = async () => {
      await exportAll(alert, ALL, NO_FILTER);
      const records = recordsOf((await sharedSheets())[0]).map(({ 客户ID: _, ...record }) =>
        Object.fromEntries(Object.entries(record).map(([title, cell]) => [title, cell!.text])),
      );
      return writeSpreadsheet([{ name: '表', records }]);
    };
    expect(await importFile('a.xlsx', await withoutIds())).toMatchObject({ successCount: 0 });
    for (const exporting of [() => exportShortSheet(alert, ALL), () => exportAll(alert, ALL, NO_FILTER)]) {
      await exporting();
      expect(await importFile('a.xlsx', await sharedBytes())).toMatchObject({ skippedCount: all.length });
    }
    const [{ teamId }] = all as [Customer];
    const signs = all.filter((one) => one.teamId === teamId).map(({ shop_sign_name }) => shop_sign_name);
    const ofTeam = all.filter(({ shop_sign_name }) => signs.includes(shop_sign_name));
    expect(
      await importFile('a.xlsx', await sharedBytes(), { type: 'team', teamId: String(teamId) }),
    ).toMatchObject({ skippedCount: ofTeam.length });
    await importFile('a.xlsx', await sharedBytes(), { type: 'user', userId: people.wangLei });
    const owners = (await getLocalCustomers({ keyword: '同事的店' })).map(({ ownerUserId }) => ownerUserId);
    expect(owners.sort()).toEqual([people.wangLei, people.liNa]);
  });

  it('imports a customer from a list even if a colleague already has the same one', async () => {
    await signInOnPhone(company, people.wangLei);
    await company.as(people.liNa).post('/api/v1/customers', { shopSignName: '绿洲棉业', contactPhone: '1' });
    const list = 'ID,单位名称,电话\n1,绿洲棉业,1';
    expect(await importFile('a.csv', list)).toMatchObject({ successCount: 1 });
  });

  it.each([
    ['were imported', 1, () => {}],
    [
      'were imported without an answer',
      1,
      () => company.faults.dropAnswer('POST /api/v1/customers/import', 1),
    ],
    ['waited on the phone', 2, () => company.faults.refuse('POST /api/v1/customers')],
  ])(
    're-importing a list recognises customers that a colleague has corrected since they %s',
    async (way, count, disturb) => {
      const shops = ['1,依玛乡4村', '2,依玛乡5村'].slice(0, count).map((shop) => `${way},${shop}`);
      const list = ['客户名称,电话,地址', ...shops].join('\n');
      disturb();
      await importFile('a.csv', list);
      await eventually(async () => expect(await readListedLines()).toHaveLength(count));
      company.faults.clear();
      await flushPendingCustomerOps();
      const customers = await getLocalCustomers({ keyword: way });
      expect(customers).toHaveLength(count);
      for (const { id } of customers)
        await company
          .as(ADMIN)
          .put(`/api/v1/customers/${id}`, { shopSignName: `老马${id}`, contactPhone: '3' });
      expect(await importFile('a.csv', list)).toMatchObject({
        successCount: 0,
        skippedCount: count,
        differing: [],
      });
    },
  );

  it('stores no imported rows for another account that has signed in meanwhile', async () => {
    await company.as(people.liNa).post('/api/v1/customers', { shopSignName: '交班超市' });
    const release = company.faults.hold('GET /api/v1/customers');
    const remembering = rememberImportedLines([{ shop_sign_name: '交班超市' }], 'list');
    await signInOnPhone(company, people.liNa);
    release();
    await remembering;
    expect(await readListedLines()).toEqual([]);
  });

  it('matches a known customer without an address to only one branch in a list', async () => {
    await company.as(ADMIN).post('/api/v1/customers', { shopSignName: '加油站', contactPhone: '1' });
    const list = '门头名称,电话,地址\n加油站,1,A路\n加油站,1,B路\n加油站,1,C路';
    expect(await importFile('a.csv', list)).toMatchObject({ successCount: 2, skippedCount: 1 });
  });

  it("reports a branch in a re-imported export that can't be assigned to a team", async () => {
    const team = { type: 'team', teamId: teams.kashgar } as const;
    await importFile('a.csv', '门头名称,电话\n队店,1', team);
    const [{ id }] = (await getLocalCustomers({ keyword: '队店' })) as [Customer];
    const list = `客户ID,门头名称,电话\n${id},队店,1\n${id},队店,2`;
    const errors = ['队店 2：同名客户只能导入一个'];
    expect(await importFile('a.csv', list, team)).toMatchObject({ skippedCount: 1, errors });
  });

  it.each([
    ['米线一店', ADMIN, 'copied'],
    ['米线二店', ADMIN, 'typed'],
    ['米线三店', people.liNa, 'copied'],
    ['米线四店', people.liNa, 'typed'],
  ])('imports a new branch of %s, owned by %s, from an export row that was %s', async (name, owner, way) => {
    const shop = { shopSignName: name, companyName: '米线有限公司', contactPhone: '1', address: 'A路' };
    await company.as(owner).post('/api/v1/customers', shop);
    await exportAll(alert, ALL, NO_FILTER);
    const records = recordsOf((await sharedSheets())[0]).map((record) =>
      Object.fromEntries(Object.entries(record).map(([title, cell]) => [title, cell!.text])),
    );
    const branch = { ...records.find((record) => record.门头名称 === name), 电话: '2', 地址: 'B路' };
    if (way === 'typed') Object.assign(branch, { 客户ID: '' });
    const bytes = await writeSpreadsheet([{ name: '表', records: [...records, branch] }]);
    const result = await importFile('a.xlsx', bytes);
    const phones = (await getLocalCustomers({ keyword: name })).map(({ phone }) => phone);
    expect(phones.sort()).toEqual(['1', '2']);
    expect(result).toMatchObject({ successCount: 1, skippedCount: records.length });
  });

  it('imports nothing when the choice of an owner is cancelled', async () => {
    company.requests.length = 0;
    expect(await importFile('a.csv', '门头名称\n无主', null)).toBeNull();
    expect(company.requests.filter(({ method }) => method === 'POST').map(({ path }) => path)).toEqual([
      '/api/v1/settings/check-dataio',
    ]);
    expect(await readLocalCustomersRaw()).toEqual([]);
  });

  it('leaves leads out of the export without the permission to export them', async () => {
    await addLocalOutcallCustomer({ name: '线索甲' });
    await exportAll(alert, ALL, NO_FILTER);
    expect(await sharedSheets()).toHaveLength(3);
    company.faults.answer('POST /api/v1/settings/check-dataio', 403);
    await exportAll(alert, ALL, NO_FILTER);
    expect(await sharedSheets()).toHaveLength(2);
  });

  it.each([
    ['POST /api/v1/stats/check-export', 403, /^导出已关闭\|/],
    ['POST /api/v1/stats/check-export', null, /^导出失败\|权限校验失败，请检查网络/],
    ['GET /api/v1/customers', null, /^导出失败\|/],
    ['POST /api/v1/customer-timeline/batch-by-customers', 500, /^导出失败\|/],
  ])('exports nothing when %s fails (%s)', async (request, status, message) => {
    await addLocalCustomer({ shop_sign_name: `导出${request}${status}` });
    if (status) company.faults.answer(request, status);
    else company.faults.refuse(request);
    await exportAll(alert, ALL, NO_FILTER);
    expect([said, shareSheet.shared]).toEqual([[expect.stringMatching(message)], []]);
  });
});
