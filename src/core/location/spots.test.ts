import { expect, it } from 'vitest';

import { betterSpot, spotIn } from './spots';

const at = (metres: number, more = {}) => spotIn({ latitude: 39 + metres / 111_195, longitude: 76, ...more });
const pin = (metres: number) => at(metres, { reach: 0 });
const house = (metres: number) => at(metres);
const street = (metres: number) => at(metres, { reach: 2_000 });
const fix = (metres: number) => at(metres, { accuracy: 10 });
const mast = (metres: number) => at(metres, { accuracy: 800 });

it.each([
  ['later', 'nothing and a mast', null, mast(0)],
  ['later', 'a stored place and a fix at its door', house(0), fix(60)],
  ['earlier', 'a stored place and a mast that reaches it', house(0), mast(1_650)],
  ['later', 'a stored place and a mast that does not', house(0), mast(1_750)],
  ['earlier', 'a fix and the house beside it', fix(0), house(90)],
  ['later', 'a fix and another house', fix(0), house(150)],
  ['later', 'a mast and a house that it reaches', mast(0), house(1_000)],
  ['earlier', 'a mast and the middle of a long street', mast(0), street(1_000)],
  ['earlier', 'a pin and the middle of its street', pin(0), street(1_000)],
])('uses the %s position: %s', (which, _, earlier, later) => {
  expect(betterSpot(earlier, later)).toBe(which === 'earlier' ? earlier : later);
});
