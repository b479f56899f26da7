import { expect, it } from 'vitest';

import { changeGate, closedGate } from './useAgreementGate';

type Change = Parameters<typeof changeGate>[1];

const SIZES: Change[] = [{ contentHeight: 1000 }, { viewHeight: 360 }];
const scroll = (scrolledTo: number): Change => ({ scrolledTo, viewHeight: 360, contentHeight: 1000 });
const S: Change = 'second';

it.each<[string, Change[], boolean]>([
  ['a short text before three seconds', [{ contentHeight: 300 }, { viewHeight: 360 }, S, S], false],
  ['a short text after three seconds', [{ contentHeight: 300 }, { viewHeight: 360 }, S, S, S], true],
  ['a text 8 higher than its frame', [{ contentHeight: 368 }, { viewHeight: 360 }, S, S, S], true],
  ['a text 9 higher than its frame', [{ contentHeight: 369 }, { viewHeight: 360 }, S, S, S], false],
  ['a long text not scrolled', [...SIZES, S, S, S, S], false],
  ['a long text scrolled too early', [...SIZES, scroll(640), S, S], false],
  ['a long text scrolled at once, then waited for', [...SIZES, scroll(640), scroll(0), S, S, S], true],
  ['a long text scrolled to 21 before its end', [...SIZES, S, S, S, scroll(619)], false],
  ['a long text scrolled to 20 before its end', [...SIZES, S, S, S, scroll(620)], true],
  ['a text that grew after consent was possible', [S, S, S, ...SIZES], true],
])('allows or blocks consent correctly for %s', (_case, changes, mayAgree) => {
  expect(changes.reduce(changeGate, closedGate).mayAgree).toBe(mayAgree);
});
