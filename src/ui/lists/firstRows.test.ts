import { expect, it } from 'vitest';

import { firstRowsOf } from './firstRows';

it.each([
  { what: 'other rows are cut after a screenful', rows: 'vwxyz', first: 'vw' },
  { what: 'a row put in front takes none away', rows: 'xabcde', first: 'xabcde' },
  { what: 'a deleted row takes no other with it', rows: 'bcde', first: 'bcde' },
  { what: 'rows that are drawn already cost nothing', rows: 'axbycz', first: 'axbyc' },
])('when a list changes, $what', ({ rows, first }) => {
  expect(firstRowsOf([...rows], [...'abcde'], String, 2).join('')).toBe(first);
});
