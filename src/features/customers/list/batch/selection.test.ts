import { expect, it } from 'vitest';

import { deselect, NOTHING_SELECTED, toggleCustomer, toggleMany } from './selection';

const ALL = ['a', 'b', 'c'];
const PAGE = ['a', 'b'];
const toggle = (selection = NOTHING_SELECTED, id: string) => toggleCustomer(selection, id, PAGE, ALL);

it('selecting rows one by one ticks the page and select-all boxes, and keeps the order', () => {
  const both = toggle(toggle(undefined, 'b'), 'a');
  expect(both).toMatchObject({ hasPage: true, hasAll: false });
  expect(toggle(both, 'c')).toEqual({ ids: new Set(['b', 'a', 'c']), hasPage: true, hasAll: true });
  expect(toggle(both, 'a')).toEqual({ ids: new Set(['b']), hasPage: false, hasAll: false });
});

it('the page box and the select-all box add or remove their customers independently', () => {
  const all = toggleMany(toggle(undefined, 'c'), 'hasAll', ALL);
  expect(all).toEqual({ ids: new Set(['c', 'a', 'b']), hasPage: false, hasAll: true });
  expect(toggleMany(all, 'hasPage', PAGE)).toEqual({ ids: new Set(['c']), hasPage: false, hasAll: true });
  expect(toggleMany(NOTHING_SELECTED, 'hasPage', [])).toEqual(NOTHING_SELECTED);
});

it('deleted customers are no longer selected', () => {
  expect([...deselect(toggleMany(NOTHING_SELECTED, 'hasAll', ALL), ['b']).ids]).toEqual(['a', 'c']);
});
