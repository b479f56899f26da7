import { expect, it } from 'vitest';

import { firstRowsOf } from './firstRows';

it.each([
  ['only a screenful of new rows is drawn', 'vwxyz', 'vw'],
  ['a row added at the top removes none', 'xabcde', 'xabcde'],
  ['a deleted row removes no other', 'bcde', 'bcde'],
  ["rows drawn already don't count towards the screenful", 'axbycz', 'axbyc'],
])('when a list changes, %s', (_, rows, first) => {
  expect(firstRowsOf([...rows], [...'abcde'], String, 2).join('')).toBe(first);
});
