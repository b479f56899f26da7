import { people } from '~server/company/seed/people';
import { expect, it, vi } from 'vitest';

import { companyForTests, eventually, outsideForTests, signInOnPhone } from '@/core/testing';
import { addLocalCustomer } from '@/records/customers';

import { followAddress } from './placing';

const company = await companyForTests();
const outside = await outsideForTests();

it('a record that is saved without signal is placed once its save arrives', async () => {
  await signInOnPhone(company, people.wangLei);
  outside.faults.refuse(/geocode/);
  const address = '喀什地区喀什市人民东路12号';
  let isWaiting = true;
  const read = async () => {
    const record = { address, _pendingSync: isWaiting };
    outside.faults.clear();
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

it.each([
  ['gives way to the house that the completed address names', 39.4, 1],
  ['stays when somebody has moved it meanwhile', 39.5, 0],
])('the place of a customer %s', async (_, latitude, writes) => {
  const [address, spotAddress] = ['喀什地区喀什市人民东路12号', '喀什地区喀什市人民东路'];
  const place = { address, latitude: 39.4, longitude: 76.1, spotAddress };
  const write = vi.fn();
  await followAddress(place, async () => ({ address, latitude, longitude: 76.1 }), write);
  expect(write).toHaveBeenCalledTimes(writes);
});

it('who was put in the middle of a township moves to the village that is added to the address', async () => {
  const place = { address: '疏勒县塔孜洪乡5村', latitude: 39.38, longitude: 76.05 };
  const spotAddress = '疏勒县塔孜洪乡';
  const geocoded = (location: string, level: string) => ({ status: '1', geocodes: [{ location, level }] });
  const isAsked = ({ query }: { query: { address?: string } }) => query.address === spotAddress;
  outside.faults.answer(isAsked, 200, geocoded('76.05,39.38', '乡镇'));
  outside.faults.answer(/geocode.geo/, 200, geocoded('76.05,39.39', '村庄'));
  const write = vi.fn();
  await followAddress({ ...place, spotAddress }, async () => place, write);
  expect(write).toHaveBeenCalledWith({ latitude: 39.39, longitude: 76.05 });
});
