import { expect, it } from 'vitest';

import { NOTHING_SELECTED, toggleCustomer, toggleMany, without } from './selection';

const ALL = ['a', 'b', 'c'];
const PAGE = ['a', 'b'];
const toggle = (selection = NOTHING_SELECTED, id: string) => toggleCustomer(selection, id, PAGE, ALL);

it('taps mark the page and all pages as soon as each customer is marked, in the order of the taps', () => {
  const both = toggle(toggle(undefined, 'b'), 'a');
  expect(both).toMatchObject({ hasPage: true, hasAll: false });
  expect(toggle(both, 'c')).toEqual({ ids: new Set(['b', 'a', 'c']), hasPage: true, hasAll: true });
  expect(toggle(both, 'a')).toEqual({ ids: new Set(['b']), hasPage: false, hasAll: false });
});

it('a mark takes its customers in or out and leaves the other mark', () => {
  const all = toggleMany(toggle(undefined, 'c'), 'hasAll', ALL);
  expect(all).toEqual({ ids: new Set(['c', 'a', 'b']), hasPage: false, hasAll: true });
  expect(toggleMany(all, 'hasPage', PAGE)).toEqual({ ids: new Set(['c']), hasPage: false, hasAll: true });
  expect(toggleMany(NOTHING_SELECTED, 'hasPage', [])).toEqual(NOTHING_SELECTED);
});

it('what was deleted is no longer marked', () => {
  expect([...without(toggleMany(NOTHING_SELECTED, 'hasAll', ALL), ['b']).ids]).toEqual(['a', 'c']);
});
