import { expect, it } from 'vitest';

import { keyValue } from '@/platform/keyValue';

import { answerCustomerPick, isPickingCustomer, startCustomerPick, takePickedCustomer } from './customerPick';

it('returns a picked customer to the screen that asked, only once', async () => {
  await startCustomerPick('reminder');
  expect(await isPickingCustomer()).toBe(true);
  await answerCustomerPick('local_1', '某某酒店');
  expect(await takePickedCustomer()).toEqual({ id: 'local_1', name: '某某酒店' });
  expect(await takePickedCustomer()).toBeNull();
  expect(await isPickingCustomer()).toBe(false);
});

it('drops a customer pick left over from an earlier start', async () => {
  await keyValue.set('select_customer_for', 'reminder');
  await keyValue.set('selected_customer_id', 'local_1');
  expect(await isPickingCustomer()).toBe(false);
  expect(await keyValue.keys()).toEqual([]);
});
