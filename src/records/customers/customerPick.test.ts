import { expect, it } from 'vitest';

import { keyValue } from '@/platform/keyValue';

import { answerCustomerPick, isPickingCustomer, startCustomerPick, takePickedCustomer } from './customerPick';

it('a picked customer reaches the screen that asked, once', async () => {
  await startCustomerPick('reminder');
  expect(await isPickingCustomer()).toBe(true);
  await answerCustomerPick('local_1', '某某酒店');
  expect(await takePickedCustomer()).toEqual({ id: 'local_1', name: '某某酒店' });
  expect(await takePickedCustomer()).toBeNull();
  expect(await isPickingCustomer()).toBe(false);
});

it('a pick left over from an earlier start is dropped', async () => {
  await keyValue.set('select_customer_for', 'reminder');
  await keyValue.set('selected_customer_id', 'local_1');
  expect(await isPickingCustomer()).toBe(false);
  expect(await keyValue.keys()).toEqual([]);
});
