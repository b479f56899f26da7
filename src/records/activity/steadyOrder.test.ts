import { expect, it } from 'vitest';

import { SteadyOrder } from './steadyOrder';

const rows = (names: string) => names.split(' ').map((name) => ({ id: name[0]!, name }));

it.each([
  ['shown cards stay in place, and new ones go where they belong', 'a b c', 'c n a b o', 'n a b c o'],
  [
    "a draft at the top doesn't put older cards before newer ones",
    'draft w',
    'draft w x y z',
    'draft w x y z',
  ],
  ['no card is lost if several share an id', 'a1 a2 b', 'b a1 a2', 'a1 a2 b'],
])('list order after a touch: %s', (_, shown, sorted, expected) => {
  const order = new SteadyOrder();
  order.arrange(rows(shown));
  order.noteTouch();
  expect(order.arrange(rows(sorted))).toEqual(rows(expected));
});
