import { expect, it } from 'vitest';

import { parseRows } from './jsonRows';

const records = [
  { id: '1', note: 'ends like a record },{' },
  { id: '2', photos: [{ uri: 'a' }, { uri: 'b' }], note: '},{"id":"3"}' },
  { id: '3', place: { latitude: 39.4 } },
];

it('finds every record of a list and its place in the text', () => {
  const text = JSON.stringify(records);
  const rows = parseRows(text);
  expect(rows.map(({ row }) => row)).toEqual(records);
  expect(rows.map(({ place }) => text.slice(...place!))).toEqual(
    records.map((record) => JSON.stringify(record)),
  );
});

it.each([
  [[]],
  [[1, null, 'a']],
  [[{ id: '1' }, {}]],
  [[{}, { id: '1' }]],
  [[{ id: '1' }, [{ id: '2' }], { id: '3' }]],
])('parses any other list as a whole: %j', (list) => {
  expect(parseRows(JSON.stringify(list)).map(({ row }) => row)).toEqual(list);
  expect(parseRows(JSON.stringify(list, null, 2)).map(({ row }) => row)).toEqual(list);
});

it.each(['', '{}', 'null', '[{"id":"1"}', '[{"id":"1"},{"id":}]', '[{"id":"1"},{"id":"2"},]'])(
  'rejects %j as a list',
  (text) => {
    expect(() => parseRows(text)).toThrow(SyntaxError);
  },
);
