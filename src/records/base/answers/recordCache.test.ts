import { expect, it } from 'vitest';

import { recordCache } from './recordCache';

it('keeps a written record when an older request is answered later', () => {
  const known = recordCache<{ id: string; text: string }>();
  const remember = known.expect();
  known.expectWritten()({ id: 'a', text: '新' });
  remember([{ id: 'a', text: '旧' }]);
  expect(known.find('a')).toEqual({ id: 'a', text: '新' });
});
