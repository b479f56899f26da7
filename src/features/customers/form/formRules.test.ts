import { afterEach, expect, it, vi } from 'vitest';

import { dateKeyToLocal } from '@/core/lib/dateKeys';

import { newCustomerForm } from './customerFormState';
import {
  chosenExpiryDate,
  chosenStatus,
  getDefaultRenewalDate,
  detectRegionFromAddress,
  regionFromPicker,
  suggestedFields,
  typedAddress,
  typedFlatPrice,
} from './formRules';

afterEach(() => void vi.restoreAllMocks());

const named = (region: string) => ({ region, customRegion: '' });
const custom = (customRegion: string) => ({ region: '__custom__', customRegion });

it.each([
  ['新疆喀什地区疏勒县某某路', named('疏勒县')],
  ['乌鲁木齐市天山区某某路', custom('乌鲁木齐市天山区')],
  ['12号，巴音郭楞蒙古自治州', custom('巴音郭楞蒙古自治州')],
  ['县里 3 号', {}],
  ['', {}],
])('the region of the address %j', (address, region) => {
  expect(detectRegionFromAddress(address)).toEqual(region);
});

it.each([
  ['喀什地区疏勒县', named('疏勒县')],
  ['和田地区', named('和田地区')],
  ['兵团五师', custom('兵团五师')],
  ['', named('')],
])('the picker answers %j', (picked, region) => {
  expect(regionFromPicker(picked)).toEqual(region);
});

it('a typed address gives up the position and a region chosen before', () => {
  const form = { ...newCustomerForm(), address: '疏勒县', region: '和田县', latitude: 39, longitude: 76 };
  expect(typedAddress(form, '疏勒县')).toEqual({});
  const former = { latitude: 39, longitude: 76, reach: 100, address: '疏勒县' };
  expect(typedAddress(form, '疏勒')).toEqual({ address: '疏勒', latitude: null, longitude: null, former });
  expect(typedAddress(form, '疏勒县1')).toMatchObject({ region: '疏勒县', latitude: null });
});

it.each([
  ['2026-12-31', '2026-11-01'],
  ['2026-03-15', '2026-01-01'],
  ['2026-06-01', '2026-04-01'],
  ['2026-07-31', '2026-04-01'],
  ['2026-01-20', '2025-11-01'],
  ['2026-02-28', '2025-12-01'],
])('a contract until %s is renewed on %s, unless a day is there already', (expiry, renewal) => {
  const form = newCustomerForm();
  expect(chosenExpiryDate(form, expiry).renewalDate).toBe(renewal);
  expect(chosenExpiryDate({ ...form, renewalDate: '2026-05-05' }, expiry).renewalDate).toBe('2026-05-05');
});

it.each([
  [0, '2027-06-01', '2027-11-01'],
  [60, '2022-06-01', '2023-01-02'],
  [59, '2023-06-01', '2024-01-01'],
  // Contracts signed at the end of a year are for the next.
  [40, '2026-11-03', '2027-12-13'],
  [58, '2026-12-27', '2027-12-29'],
])('a renewal drawn %i days after 1 November is on a weekday to come: on %s it is %s', (offset, now, day) => {
  vi.spyOn(Math, 'random').mockReturnValue((offset + 0.5) / 61);
  expect(getDefaultRenewalDate(dateKeyToLocal(now)!)).toBe(day);
});

it('a signature brings its contract, and the status that the customer has brings back its own', () => {
  const now = new Date(2026, 2, 5);
  const waiting = { ...newCustomerForm(), contractDate: '2025-01-02' };
  const ours = chosenStatus(waiting, '我方已签约', waiting, now);
  expect(ours).toMatchObject({
    contractDate: '2026-03-05',
    contractExpiryDate: '2027-12-31',
    flatPrice: '0.21',
    contractProcess: '全部流程办结',
  });
  expect(ours).not.toHaveProperty('pricingMode');
  const expired = { ...waiting, fixedPrice: '0.385' };
  expect(chosenStatus(expired, '我方已签约', expired, now)).not.toHaveProperty('fixedPrice');
  expect(chosenStatus(waiting, '竞品已签约', waiting, now)).not.toHaveProperty('flatPrice');
  expect(chosenStatus(waiting, '待跟进', waiting, now)).toMatchObject({
    contractDate: '2025-01-02',
    flatPrice: '',
  });
});

it('a new status suggests a follow-up where none is planned', () => {
  const now = new Date(2026, 2, 5);
  const form = newCustomerForm();
  const after = (status: string, followUpDate: string) =>
    suggestedFields({ ...form, status, followUpDate }, '待跟进', now);
  expect(after('有意向', '')).toEqual({ followUpDate: '2026-03-05', followUpTime: '10:00' });
  expect([after('有意向', '2026-04-01'), after('无意向', ''), after('待跟进', '')]).toEqual([{}, {}, {}]);
});

it.each([
  ['', '2027-11-01'],
  ['2026-12-31', '2026-11-01'],
])('who has signed until %j is to renew before that', (contractExpiryDate, renewalDate) => {
  const form = { ...newCustomerForm(), status: '我方已签约', contractExpiryDate };
  expect(suggestedFields(form, form.status, new Date(2026, 2, 5))).toMatchObject({ renewalDate });
});

it.each([
  ['0.3', '0.5250', '0.0750'],
  ['0', '', ''],
  ['面议', '', ''],
])('the flat price %j gives the others', (flat, peak, valley) => {
  expect(typedFlatPrice(flat)).toEqual({ flatPrice: flat, peakPrice: peak, valleyPrice: valley });
});
