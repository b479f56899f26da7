import { expect, it } from 'vitest';

import { SteadyOrder } from './steadyOrder';

const rows = (names: string) => names.split(' ').map((name) => ({ id: name[0]!, name }));

it.each([
  [
    'keeps touched cards where they are, and puts new ones where they belong',
    'a b c',
    'c n a b o',
    'n a b c o',
  ],
  [
    'a draft on top does not let older ones before what is newer',
    'draft w',
    'draft w x y z',
    'draft w x y z',
  ],
  ['loses none of those that share an id', 'a1 a2 b', 'b a1 a2', 'a1 a2 b'],
])('list order after a touch: %s', (_, shown, sorted, expected) => {
  const order = new SteadyOrder();
  order.arrange(rows(shown));
  order.noteTouch();
  expect(order.arrange(rows(sorted))).toEqual(rows(expected));
});
