import { expect, it } from 'vitest';

import { answeredRecords } from './answeredRecords';

it('what was asked before a write does not take its place', () => {
  const known = answeredRecords<{ id: string; text: string }>();
  const remember = known.expect();
  known.expectWritten()({ id: 'a', text: '新' });
  remember([{ id: 'a', text: '旧' }]);
  expect(known.find('a')).toEqual({ id: 'a', text: '新' });
});
