import { expect, it } from 'vitest';

import { leadingNumber, timeOfUsePrices } from './typedNumbers';

it.each([
  ['0.21', 0.21],
  ['3-5万度电', 3],
  [' .5元', 0.5],
  ['1,200', 1200],
  ['1，200,000.5度', 1200000.5],
  ['1,2', 1],
  ['1,2000', 1],
  [0, 0],
  ['约3', null],
  ['', null],
  [null, null],
])('reads the number at the start of %j as %j', (text, number) => expect(leadingNumber(text)).toBe(number));

it.each([
  ['0.21', '0.3675', '0.0525'],
  ['0.3', '0.5250', '0.0750'],
  ['0', '', ''],
  ['x', '', ''],
])('the flat price %j gives %j at peak and %j at valley times', (flat, peak, valley) =>
  expect(timeOfUsePrices(flat)).toEqual({ peak, valley }),
);
