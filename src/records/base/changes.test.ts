import { expect, it } from 'vitest';

import { refilled } from './changes';

it('refilling a form keeps the fields that belong to an edited one', () => {
  const baseline = { mode: 'fixed', price: '0.4', note: '' };
  const filled = { form: { ...baseline, mode: 'tou' }, baseline };
  const { form } = refilled(filled, { mode: 'fixed', price: '0.5', note: '新' }, [['mode', 'price']]);
  expect(form).toEqual({ mode: 'tou', price: '0.4', note: '新' });
});
