import { people } from '~server/company/seed/people';
import { beforeEach, describe, expect, it } from 'vitest';

import { readSpreadsheet } from '@/core/exchange/spreadsheet';
import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { documentDialog } from '@/platform/documentPicker/index.node';
import { cacheFolder, readBytes, writeBytes } from '@/platform/fileSystem';
import { shareSheet } from '@/platform/share/index.node';
import { deleteFuelRecord, readFuelRecords, saveFuelRecords, updateFuelRecord } from '@/records/driving';

import { messagesForTests, trip } from '../testing';
import { handleExport } from './exporting';
import { handleDownloadTemplate, handleImport, pickImport } from './importing';

const company = await companyForTests();
const said = messagesForTests();
const PERIOD = { range: 'custom', start: '2024-01-01', end: '2024-02-29' } as const;

const sharedFile = () => readBytes(shareSheet.shared[0]!.uri);

/** Imports a file and returns whether it could be read. */
async function importFile(content: string | Uint8Array): Promise<boolean> {
  const uri = `${cacheFolder}picked`;
  await writeBytes(uri, typeof content === 'string' ? new TextEncoder().encode(content) : content);
  documentDialog.picks = [{ uri, name: 'a.csv', type: '', size: 1 }];
  return handleImport((await pickImport())!, '王磊');
}

describe('offline', () => {
  beforeEach(() => setAppMode('offline'));

  it('exports trips, monthly totals and changes, and imports the same file again', async () => {
    await saveFuelRecords([
      trip({ id: 'a', record_date: '2024-01-05', highway_mileage: 12.3, fuel_cost: 61.5, note: '=1+1' }),
      trip({ id: 'b', record_date: '2024-02-29', vehicle_type: 'hybrid' }),
      trip({ id: 'gone', record_date: '2024-01-01', mileage: 7 }),
      trip({ id: 'later', record_date: '2024-03-01' }),
    ]);
    await updateFuelRecord('b', { mileage: 50 });
    await deleteFuelRecord('gone', '李娜');
    await handleExport(PERIOD, {});

    const [trips, changes] = (await readSpreadsheet(await sharedFile())).map(({ rows }) =>
      rows.slice(1).map((row) => row.map(({ value }) => value)),
    );
    expect(trips).toEqual([
      ['2024-02-29', '艾力', '插混', 50, 0, 0, '', '否', '', '', '', '', '共1次变更'],
      ['2024-01-05', '艾力', '油车', 100, 61.5, 0, '=1+1', '否', 12.3, 7.38],
      [],
      ['2024-01', '', '', '', '', '', '— 月合计 —', '', 12.3, 7.38],
      ['2024-02', '', '', '', '', '', '— 月合计 —', '', 0, 0],
    ]);
    expect(changes!.map((row) => row.slice(3))).toEqual([
      ['编辑', '管理员', '里程: 100 → 50'],
      ['删除', '李娜', '删除记录：里程7km，油费0元'],
    ]);

    await saveFuelRecords([]);
    await importFile(await sharedFile());
    expect(await readFuelRecords()).toMatchObject([
      { vehicle_type: 'hybrid', mileage: 50 },
      { fuel_cost: 61.5, note: '=1+1', highway_mileage: 12.3, business_trip: 0 },
    ]);
  });

  it('labels the total of a partly covered month with its days', async () => {
    const days = ['2024-01-05', '2024-02-10', '2024-03-01'];
    await saveFuelRecords(days.map((record_date) => trip({ id: record_date, record_date })));
    await handleExport({ range: 'custom', start: '2024-01-05', end: '2024-03-01' }, {});
    const [{ rows }] = await readSpreadsheet(await sharedFile());
    expect(rows.slice(-3).map((row) => row[6]!.value)).toEqual([
      '— 1月5日至31日合计 —',
      '— 月合计 —',
      '— 3月1日合计 —',
    ]);
  });

  it("imports the template's sample", async () => {
    await handleDownloadTemplate();
    await importFile(await sharedFile());
    expect(await readFuelRecords()).toMatchObject([
      { record_date: '2024-01-15', driver_name: '张三', mileage: 100, fuel_cost: 500, per_person_cost: 250 },
    ]);
  });

  it('understands common spellings of dates, vehicle types and yes/no, and lists skipped rows', async () => {
    const rows = [
      '2026/5/4 9:30,甲,12.5km,油电混动,不是',
      '2026年5月3日,乙,abc,插混,Y',
      '2026-02-30,丙',
      '昨天,丁',
    ];
    await importFile(
      ['date,驾驶员,里程,车辆类型,是否出差', ...rows, ...Array(4).fill('2026-5-4,')].join('\n'),
    );
    expect(await readFuelRecords()).toMatchObject([
      { record_date: '2026-05-04', mileage: 12.5, vehicle_type: 'ev', business_trip: 0, created_by: '王磊' },
      { record_date: '2026-05-03', mileage: 0, vehicle_type: 'hybrid', business_trip: 1 },
    ]);
    const skipped = [4, 5, 6, 7, 8]
      .map((row) => `第 ${row} 行: 数据不完整（缺少日期或驾驶员），已跳过\n`)
      .join('');
    expect(said).toEqual([`导入完成 / 成功导入 2 条记录\n\n以下行已跳过:\n${skipped}...还有 1 行`]);
  });

  it.each([
    ['an empty file', '', ''],
    ['another table', '客户,电话\n天山,1', ''],
    ['a cut-off workbook', Uint8Array.of(0x50, 0x4b, 3, 4, 20), ''],
    ['GBK', Uint8Array.of(0xc8, 0xd5, 0xc6, 0xda), '（CSV 请用 UTF-8 编码另存）'],
  ])('refuses to import %s', async (_, content, advice) => {
    expect(await importFile(content)).toBe(false);
    expect(said).toEqual([`导入失败 / 请检查文件格式是否为 Excel 或 CSV${advice}`]);
  });
});

describe('with the backend', () => {
  beforeEach(async () => {
    await setAppMode('network');
    await signInOnPhone(company, people.wangLei);
  });

  it("exports no file when the trips can't be read", async () => {
    company.faults.refuse(/fuel-cost/);
    await handleExport(PERIOD, {});
    expect([said, shareSheet.shared]).toEqual([['导出失败 / 导出失败，请稍后重试'], []]);
  });

  it.each([
    ['lost', () => company.faults.dropAnswer(/POST .*fuel-cost/)],
    ['from a gateway', () => company.faults.answer(/POST .*fuel-cost/, 504)],
  ])('reports a row as possibly imported when the response is %s', async (_, fail) => {
    fail();
    await importFile('五月\n日期,驾驶员\n2026-5-1,甲\n,乙\n2026-5-2,丙');
    expect(said).toEqual([
      '导入失败 / 成功导入 0 条记录\n第 3 行未收到服务器应答，可能已导入，请先在列表中核对\n第 5 行起未导入',
    ]);
  });

  it('says at which row the import stopped', async () => {
    const create = 'POST /api/v1/fuel-cost/records';
    company.faults.answer(create, 200, { code: 200 }, 1);
    company.faults.answer(create, 403, { code: 403, msg: '没有权限' });
    expect(await importFile('日期,驾驶员\n2026-5-1,甲\n,乙\n2026-5-2,丙\n2026-5-3,丁')).toBe(true);
    expect(said).toEqual(['导入失败 / 成功导入 1 条记录\n第 4 行起未导入：没有权限']);
  });
});
