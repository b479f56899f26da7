import { expect, it } from 'vitest';

import { mobileNumber } from './mobileNumber';

it.each(['138 0013 8000', '+86 138-0013-8000', '86 138 0013 8000', '138001380009'])(
  '%j is kept as eleven digits',
  (text) => expect(mobileNumber(text)).toBe('13800138000'),
);
