import { expect, it } from 'vitest';

import { refilled } from './changes';

it('refilling a form keeps the fields that belong to an edited one', () => {
  const untouched = { mode: 'fixed', price: '0.4', note: '' };
  const filled = { form: { ...untouched, mode: 'tou' }, untouched };
  const { form } = refilled(filled, { mode: 'fixed', price: '0.5', note: '新' }, [['mode', 'price']]);
  expect(form).toEqual({ mode: 'tou', price: '0.4', note: '新' });
});
