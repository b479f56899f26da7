import { expect, it } from 'vitest';

import { betterSpot, spotIn } from './spots';

const at = (metres: number, more = {}) => spotIn({ latitude: 39 + metres / 111_195, longitude: 76, ...more });
const pin = (metres: number) => at(metres, { reach: 0 });
const house = (metres: number) => at(metres);
const street = (metres: number) => at(metres, { reach: 2_000 });
const fix = (metres: number) => at(metres, { accuracy: 10 });
const mast = (metres: number) => at(metres, { accuracy: 800 });

it.each([
  ['later', 'no position, then a rough one', null, mast(0)],
  ['later', 'a stored house, then an exact position at its door', house(0), fix(60)],
  ['earlier', 'a stored house, then a rough position that could be it', house(0), mast(1_650)],
  ['later', 'a stored house, then a rough position too far away', house(0), mast(1_750)],
  ['earlier', 'an exact position, then the house beside it', fix(0), house(90)],
  ['later', 'an exact position, then another house', fix(0), house(150)],
  ['later', 'a rough position, then a house within its range', mast(0), house(1_000)],
  ['earlier', 'a rough position, then the middle of a long street', mast(0), street(1_000)],
  ['earlier', 'a position picked on the map, then the middle of its street', pin(0), street(1_000)],
])('uses the %s position: %s', (which, _, earlier, later) => {
  expect(betterSpot(earlier, later)).toBe(which === 'earlier' ? earlier : later);
});
