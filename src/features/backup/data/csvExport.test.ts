import { expect, it } from 'vitest';

import { parseCsv } from '@/core/exchange/spreadsheet/csv';

import { exportCustomersToCSV, exportOutcallCustomersToCSV } from './csvExport';

it('quotes every customer cell, and omits the prices of the other pricing mode', () => {
  const prices = { contract_price: 0.4, peak_price: 0.6, flat_price: 0 };
  const text = exportCustomersToCSV([
    { id: 'a', shop_sign_name: '"金"店', pricing_mode: 'tou', ...prices },
    { id: 'b', pricing_mode: 'fixed', ...prices },
  ]);
  expect(text.split('\n')[1]).toMatch(/^"a","""金""店","",/);
  const [header = [], ...rows] = parseCsv(text);
  const column = (name: string) => rows.map((row) => row[header.indexOf(name)]).join();
  expect(rows.map((row) => row.length)).toEqual([header.length, header.length]);
  expect(['计价方式', '合同价格', '峰价', '平价', '现场拜访次数'].map(column)).toEqual([
    '峰平谷分时电价,一口价',
    ',0.4',
    '0.6,',
    ',',
    '0,0',
  ]);
});

it('quotes lead cells only where needed', () => {
  const lead = {
    id: 0,
    customer_name: '甲,乙',
    electricity_usage: 0,
    fixed_price: 0,
    followup_notes: '一\r二',
  };
  expect(exportOutcallCustomersToCSV([lead]).split('\n')[1]).toBe('0,"甲,乙",,,,,,,0,,,,,,,,,,一\r二');
});
