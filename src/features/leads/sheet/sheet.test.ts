import { beforeEach, expect, it } from 'vitest';

import { readSpreadsheet, recordsOf, writeSpreadsheet } from '@/core/exchange/spreadsheet';
import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { documentDialog } from '@/platform/documentPicker/index.node';
import { cacheFolder, readBytes, writeBytes } from '@/platform/fileSystem';
import { shareSheet } from '@/platform/share/index.node';

import type { LeadList } from '../list/LeadList';
import { lastAlert, listWith, named, namesIn } from '../list/testing';
import { LeadTransfer } from './LeadTransfer';

const company = await companyForTests();
beforeEach(() => setAppMode('offline'));

async function bringIn(list: LeadList, content: string | Uint8Array, name = 'a.csv'): Promise<string> {
  const uri = cacheFolder + name;
  await writeBytes(uri, typeof content === 'string' ? new TextEncoder().encode(content) : content);
  documentDialog.picks = [{ uri, name, type: '', size: 1 }];
  const transfer = new LeadTransfer(list);
  await transfer.handleLeadImport('group');
  expect(transfer.current().busy).toBeNull();
  return lastAlert();
}

const lastShared = () => readBytes(shareSheet.shared.at(-1)!.uri);

it('finds the header row, adds new leads and fills only empty fields of existing ones', async () => {
  const list = await listWith({ name: 'ABC（甲）', phone: '1', last_note: '我的备注' }, { name: '丙' });
  const file = [
    '线索名单',
    '名称,工商全称,手机号,年电量（度）,备注,客户状态,计价方式,地址',
    'abc (甲),,2,,别的备注,,,人民路',
    'ABC(甲),,3,12万,,,,解放路',
    ',乙公司,09982822222,36万,,已入市,TOU,',
    '乙公司,,09982822222',
    ',,3',
    '丙',
  ];
  expect(await bringIn(list, file.join('\n'))).toBe(
    '导入成功 / 新增 1 条线索客户数据\n2 条同名客户已补填空缺字段（备注/跟进/标签/客户状态未改动）\n1 条同名且无新增信息，已跳过\n跳过 2 行（缺少客户名称）',
  );
  expect(named(list, 'ABC（甲）')).toMatchObject({
    phone: '1',
    last_note: '我的备注',
    address: '人民路',
    usage_monthly_kwh: 10_000,
  });
  expect(named(list, '乙公司')).toMatchObject({
    phone: '09982822222',
    usage_period: '年',
    usage_monthly_kwh: 30_000,
    electricity_usage: '3-5万度电',
    customer_status: '待跟进',
    price_mode: '峰平谷',
  });
});

it("imports the template's examples, and re-importing their export adds nothing", async () => {
  const list = await listWith();
  const transfer = new LeadTransfer(list);
  await transfer.handleTemplate();
  expect(await bringIn(list, await lastShared(), 'a.xlsx')).toBe('导入成功 / 新增 5 条线索客户数据');
  await transfer.handleLeadExport();
  expect(lastAlert()).toBe('导出成功 / 成功导出 5 条线索客户数据');
  const exported = await lastShared();
  const [sheet] = await readSpreadsheet(exported);
  const cells = ['联系电话', '电表户号', '月电量(度)', '固定价'].map((title) => recordsOf(sheet)[0]![title]);
  expect(cells.map((cell) => typeof cell!.value)).toEqual(['string', 'string', 'number', 'number']);
  expect(await bringIn(list, exported, 'b.xlsx')).toBe(
    '导入成功 / 新增 0 条线索客户数据\n5 条同名且无新增信息，已跳过',
  );
});

it("imports the template's blank sheet, once filled in, instead of the examples", async () => {
  const list = await listWith();
  const sheets = [
    { name: '导入模板', rows: [['客户名称'], ['示例-甲']] },
    {
      name: '空白模板',
      rows: [
        ['客户名称', '电话'],
        ['乙', 13_800_138_000],
      ],
    },
  ];
  await bringIn(list, await writeSpreadsheet(sheets), 'a.xlsx');
  expect(list.current().leads).toMatchObject([{ name: '乙', phone: '13800138000' }]);
});

it.each([
  ['a.csv', '', /文件解析失败: .*（CSV 请用 UTF-8 编码另存）$/],
  [
    'a.csv',
    Uint8Array.of(0xbf, 0xcd, 0xbb, 0xa7),
    /文件解析失败: 文件编码无法识别（CSV 请用 UTF-8 编码另存）$/,
  ],
  ['a.xlsx', Uint8Array.of(0x50, 0x4b, 3, 4, 0), /文件解析失败: 文件已损坏或不是表格$/],
  ['a.csv', '工商全称,电话\n甲,1', /没找到表头行[^]*内容是：工商全称、电话$/],
  ['a.csv', '客户名称\n', /表头下面没有数据行/],
  ['a.csv', `客户名称,电话${'\n,1'.repeat(7)}`, /第 7 行：客户名称为空，已跳过\n…等共 7 条问题$/],
])('imports nothing from an invalid file (%#)', async (name, content, message) => {
  const list = await listWith();
  expect(await bringIn(list, content, name)).toMatch(message);
  expect(namesIn(list)).toEqual([]);
});

it('writes nothing when the existing leads cannot be read', async () => {
  await setAppMode('network');
  await signInOnPhone(company, '13900000001');
  const list = await listWith();
  company.faults.refuse(({ method, path }) => method === 'GET' && path.includes('/leads'));
  expect(await bringIn(list, '客户名称\n新的')).toMatch(/^导入失败 \/ 请检查文件格式/);
  company.faults.clear();
  await list.refresh();
  expect(namesIn(list)).not.toContain('新的');
});
