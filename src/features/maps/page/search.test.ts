import { expect, it } from 'vitest';

import { searchMap } from './search';

it.each([
  ['138 0013 8000', '13800138000'],
  ['13800138000', '+86 138-0013-8000'],
])('a customer with the number %s is found on the map by %s', (phone, typed) => {
  const customer = { id: '1', name: '昆仑饭店', phone, address: '' };
  expect(searchMap([customer], typed)).toEqual([customer]);
});
