import { people } from '~server/company/seed/people';
import { expect, it, vi } from 'vitest';

import { companyForTests, eventually, outsideForTests, signInOnPhone } from '@/core/testing';
import { addLocalCustomer } from '@/records/customers';

import { followAddress } from './placing';

const company = await companyForTests();
await outsideForTests();

it('a record whose save arrives while it is read is placed all the same', async () => {
  await signInOnPhone(company, people.wangLei);
  const address = '喀什地区喀什市人民东路12号';
  let isWaiting = true;
  const read = async () => {
    const record = { address, _pendingSync: isWaiting };
    if (isWaiting) await addLocalCustomer({ shop_sign_name: '慢线旅馆' });
    isWaiting = false;
    return record;
  };
  const write = vi.fn();
  await followAddress({ address }, read, write);
  await eventually(() => expect(write).toHaveBeenCalledOnce());
});

it('of an address that was changed meanwhile no place is stored', async () => {
  await signInOnPhone(company, people.wangLei);
  const write = vi.fn();
  const read = async () => ({ address: '喀什地区喀什市解放北路1号' });
  await followAddress({ address: '喀什地区喀什市人民东路12号' }, read, write);
  expect(write).not.toHaveBeenCalled();
});
