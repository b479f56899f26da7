import { read, utils, write, type WorkSheet } from '@e965/xlsx';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { describe, expect, it } from 'vitest';

import { parseCsv } from './csv';
import {
  cellDay,
  cellDigits,
  amountCell,
  cellTime,
  readSpreadsheet,
  recordsOf,
  titlesOf,
  writeSpreadsheet,
} from './index';

function fileOf(sheet: WorkSheet, bookType: 'xlsx' | 'xls', date1904 = false): Uint8Array {
  const book = { ...utils.book_new(sheet, '表'), Workbook: { WBProps: { date1904 } } };
  return new Uint8Array(write(book, { type: 'buffer', bookType }) as Uint8Array);
}
const formatted = (v: number, z: string) => ({ t: 'n', v, z });
const textCell = (value: string) => ({ value, text: value });

describe('reading', () => {
  it.each(['xlsx', 'xls'] as const)(
    '%s: reads numbers, dates and times regardless of their cell format',
    async (kind) => {
      const row = [
        '喀什\n二行',
        6501234567890,
        formatted(0.3675, '0.00'),
        0.1 + 0.2,
        formatted(46112, 'yyyy"年"m"月"d"日"'),
        formatted(9.5 / 24, 'h:mm'),
        formatted(46112.75, 'm/d/yy h:mm'),
      ];
      const [sheet] = await readSpreadsheet(fileOf(utils.aoa_to_sheet([row]), kind));
      const cells = sheet.rows[0]!;
      expect(cells.map(cellDigits).join('|')).toBe(
        '喀什\n二行|6501234567890|0.3675|0.3|2026-03-31|09:30|2026-03-31 18:00',
      );
      expect(cells.slice(1, 3).map(({ text }) => text)).toEqual(['6501234567890', '0.37']);
      expect([cellDay(cells[6]), cellTime(cells[6]), cellDay(cells[5])]).toEqual([
        '2026-03-31',
        '18:00',
        null,
      ]);
    },
  );

  it('reads date formats that are stored only by number, and the 1904 calendar', async () => {
    const days = [formatted(44650, 'm/d/yy'), formatted(44651, 'm/d/yy')];
    const parts = unzipSync(fileOf(utils.aoa_to_sheet([days]), 'xlsx', true));
    const styles = strFromU8(parts['xl/styles.xml']!).replace('numFmtId="14"', 'numFmtId="31"');
    const [sheet] = await readSpreadsheet(zipSync({ ...parts, 'xl/styles.xml': strToU8(styles) }));
    expect(sheet.rows[0]!.map(cellDay)).toEqual(['2026-03-31', '2026-04-01']);
  });

  it('returns records by column title, without empty cells and rows', async () => {
    const [sheet] = await readSpreadsheet(strToU8('\uFEFF 名称 ,户号\r\n\r\n,\r\n甲,007\r\n乙\r\n'));
    expect(titlesOf(sheet)).toEqual(['名称', '户号']);
    expect(recordsOf(sheet)).toEqual([
      { 名称: textCell('甲'), 户号: textCell('007') },
      { 名称: textCell('乙') },
    ]);
  });

  it.each([
    ["the author's name", '制表：王磊,,12月28日', '电话'],
    ['a remark, even if one is a month', '单位：度', '9月'],
  ])('finds the column titles below a heading and %s', async (_, line, title) => {
    const lines = ['2026年客户名单', line, `名称,${title}`, '甲,1,老客户,周五去'];
    const [sheet] = await readSpreadsheet(strToU8(lines.join('\n')));
    expect(recordsOf(sheet)).toEqual([{ 名称: textCell('甲'), [title]: textCell('1') }]);
  });

  it.each<[string, string, string[], string[]]>([
    [
      'an address, but not in rows that are still empty',
      'C2:C2000',
      ['序号|门头名称|详细地址', '1|昆仑饭店|依玛乡4村', '2|胡杨渔场', '3|加油站', '4', '5'],
      [
        '序号|门头名称|详细地址',
        '1|昆仑饭店|依玛乡4村',
        '2|胡杨渔场|依玛乡4村',
        '3|加油站|依玛乡4村',
        '4',
        '5',
      ],
    ],
    [
      'name, phone and contract for each meter, but no amount, price or remark, and nothing in the subtotal',
      'A2:A5 B2:B5 D2:D5 E2:E5 F2:F4 G2:G5 H2:H5',
      [
        '客户名称|＊联系 电话：|用电户号（10位）|客户状态|合同到期日期|月用量(万度)|合同价格|备注',
        '王强|13800138000|6501|我方已签约|2027-03-31|9|0.35|合签',
        '||6502',
        '||6503',
        '||小计|||9',
      ],
      [
        '客户名称|＊联系 电话：|用电户号（10位）|客户状态|合同到期日期|月用量(万度)|合同价格|备注',
        '王强|13800138000|6501|我方已签约|2027-03-31|9|0.35|合签',
        '王强|13800138000|6502|我方已签约|2027-03-31',
        '王强|13800138000|6503|我方已签约|2027-03-31',
        '||小计|||9',
      ],
    ],
    [
      'the driver for each trip, but neither mileage nor costs',
      'B2:B3 C2:C3 D2:D3 E2:E3',
      ['日期|驾驶员|里程(km)|油费(元)|金额', '12月1日|王强|300|200|250', '12月2日'],
      ['日期|驾驶员|里程(km)|油费(元)|金额', '12月1日|王强|300|200|250', '12月2日|王强'],
    ],
    [
      'a meter shared by two shops, below a heading and two rows of column titles',
      'A1:D1 A2:A3 B2:B3 C2:D2 B4:B5',
      ['2026年客户名单', '门头名称|电表号|电价||月用量', '||峰|谷|(万度)', '馕店|6501|0.5|0.3|9', '茶馆'],
      ['2026年客户名单', '门头名称|电表号|峰|谷|月用量', '', '馕店|6501|0.5|0.3|9', '茶馆|6501'],
    ],
    [
      'nothing in the data, if only column titles are merged',
      'A1:A2 B1:E1',
      ['门头名称|合同价格', '|尖峰价|峰价|平价|谷价', '馕店|0.9|0.7|0.5|0.3'],
      ['门头名称|尖峰价|峰价|平价|谷价', '', '馕店|0.9|0.7|0.5|0.3'],
    ],
    [
      'never in other columns, section headings or totals',
      'A2:C2 A4:B4 A5:C6',
      [
        '门头名称|电话|地址',
        '一、东村',
        '馕店|13800138000|东村1号',
        '合计',
        '二、西村',
        '',
        '茶馆|13800138001|西村1号',
      ],
      [
        '门头名称|电话|地址',
        '一、东村',
        '馕店|13800138000|东村1号',
        '合计',
        '二、西村',
        '',
        '茶馆|13800138001|西村1号',
      ],
    ],
  ])('repeats the value of a merged cell in each of its rows: %s', async (_, merged, given, expected) => {
    const cellOf = (text: string) => (/^[\d.]+$/.test(text) ? Number(text) : text || null);
    const made = utils.aoa_to_sheet(given.map((line) => line.split('|').map(cellOf)));
    made['!merges'] = merged.split(' ').map(utils.decode_range);
    for (const kind of ['xlsx', 'xls'] as const) {
      const [{ rows }] = await readSpreadsheet(fileOf(made, kind));
      expect(rows.map((row) => row.map(cellDigits).join('|'))).toEqual(expected);
    }
  });

  it.each([
    ['a,"b,""c""",', [['a', 'b,"c"', '']]],
    ['"one\r\n\r\ntwo",b\nc', [['one\n\ntwo', 'b'], ['c']]],
    ['5" pipe,b\nc,d', [['5 pipe,b'], ['c', 'd']]],
    ['a"b,c"d,""\n \ne', [['ab,cd', ''], [], ['e']]],
  ])('splits the CSV %j', (text, lines) => expect(parseCsv(text)).toEqual(lines));

  it('unwraps CSV cells written as ="…" or with a leading apostrophe, and leaves others alone', async () => {
    const hidden = `="天山,酒店",'13800138001,"=""0.385""",'91653101MA78ABC12X,="2027-03-31",=""`;
    const others = `'12,'12年老客户,-0.5,=天山,'A座'`;
    const [{ rows }] = await readSpreadsheet(strToU8(`${hidden}\r\n${others}`));
    expect(rows.map((row) => row.map(cellDigits))).toEqual([
      ['天山,酒店', '13800138001', '0.385', '91653101MA78ABC12X', '2027-03-31', ''],
      others.split(','),
    ]);
  });

  const long = utils.aoa_to_sheet(Array.from({ length: 500 }, (_, row) => [`客户${row}`, row]));
  const cut = (bytes: Uint8Array) => bytes.slice(0, Math.floor((bytes.length * 0.8) / 512) * 512);
  it.each([
    ['an empty file', new Uint8Array(), 'unreadable'],
    ['a cut-off xlsx', cut(fileOf(long, 'xlsx')), 'unreadable'],
    ['a cut-off xls', cut(fileOf(long, 'xls')), 'unreadable'],
    ['an archive without a workbook', zipSync({ 'a.txt': strToU8('a') }), 'unreadable'],
    ['a picture', Uint8Array.of(0xff, 0xd8, 0xff, 0xe0, 0, 0x10), 'unreadable'],
    ['a PDF', strToU8('%PDF-1.4\n'), 'unreadable'],
    ['a quote that never closes', strToU8('a\n"b,c\nd'), 'unreadable'],
    ['GBK', Uint8Array.of(0xc3, 0xc5, 0xcd, 0xb7, 0x2c, 0x61), 'notUtf8'],
    ['UTF-16', Uint8Array.of(0xff, 0xfe, 0x61, 0), 'notUtf8'],
  ])('refuses %s', (_, bytes, reason) => expect(readSpreadsheet(bytes)).rejects.toMatchObject({ reason }));

  it.each([
    ['2026/3/31', '2026-03-31', null],
    ['2026.3.31 9:30', '2026-03-31', null],
    ['2026年3月31日', '2026-03-31', null],
    ['2026年3月31号', '2026-03-31', null],
    ['26.3.31', '2026-03-31', null],
    ['20260331', '2026-03-31', null],
    ['2026-2-30', null, null],
    ['2026-3-311', null, null],
    ['9:30:00', null, '09:30'],
    ['02:30:00 PM', null, '14:30'],
    ['25:00', null, null],
  ])('reads a date or a time from the text %s', (text, day, time) =>
    expect([cellDay(textCell(text)), cellTime(textCell(text))]).toEqual([day, time]),
  );
});

it.each<[string | number | null, string | number]>([
  ['0.350', 0.35],
  [' -12 ', -12],
  ['.28', 0.28],
  ['12,000.5', 12_000.5],
  ['1，200', 1200],
  [0, 0],
  [null, ''],
  ...['', '约20万', '0.35元', '30%', '3,5', '1e3', '0x10', '6501234567890123'].map(
    (text): [string, string] => [text, text],
  ),
])('writes the amount %j as %j', (given, written) => expect(amountCell(given)).toBe(written));

it('writes sheets from rows and records, with column widths, and keeps texts as text', async () => {
  const row = ['007', '=1+1', 12.5, ' 喀什𠮷 <&>\n二行'];
  const bytes = await writeSpreadsheet([
    { name: '行', rows: [row], widths: [15, 10] },
    { name: '记录', records: [{ 甲: 0 }, {}, { 乙: '二', 甲: null }] },
    { name: '空', records: [] },
  ]);
  const sheets = await readSpreadsheet(bytes);
  expect(
    sheets.map(({ name, rows }) => [name, rows.map((cells) => cells.map(({ value }) => value))]),
  ).toEqual([
    ['行', [row]],
    ['记录', [['甲', '乙'], [0], [], ['', '二']]],
    ['空', []],
  ]);
  const written = read(bytes, { cellStyles: true }).Sheets['行']!;
  expect(written['!cols']?.map(({ wch }) => wch)).toEqual([15, 10]);
  expect(written.B1).not.toHaveProperty('f');
});
