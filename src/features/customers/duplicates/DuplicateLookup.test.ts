import { expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { keyValue } from '@/platform/keyValue';

import { DuplicateLookup } from './DuplicateLookup';

it('remembers the last twelve keywords without repeats, and drops results once the field is cleared', async () => {
  await setAppMode('offline');
  const older = Array.from({ length: 12 }, (_, index) => `词${index}`);
  await keyValue.set('customer_duplicate_history', JSON.stringify([7, ' ', ...older]));
  const lookup = new DuplicateLookup();
  await lookup.loadHistory();
  for (const text of [' 词3 ', '  ']) await lookup.search(text);
  const search = lookup.search('新词');
  lookup.type('');
  await search;
  expect(lookup.current()).toMatchObject({ result: null, isSearching: false });

  const later = new DuplicateLookup();
  await later.loadHistory();
  expect(later.current().history).toEqual(['新词', '词3', ...older.slice(0, 3), ...older.slice(4, 11)]);
});
