import { afterEach, expect, it, vi } from 'vitest';

import { dateKeyToLocal } from '@/core/lib/dateKeys';

import { type FormChanges, newCustomerForm, regionOf } from './customerFormState';
import { FormFields } from './FormFields';
import {
  chosenContractEnd,
  defaultsForMissing,
  defaultsForStatus,
  detectRegionFromAddress,
  getDefaultRenewalDate,
  regionFromPicker,
  typedAddress,
  typedFlatPrice,
} from './formRules';

afterEach(() => void vi.restoreAllMocks().useRealTimers());

const named = (region: string) => ({ region, customRegion: '' });
const custom = (customRegion: string) => ({ region: '__custom__', customRegion });

it.each([
  ['新疆喀什地区疏勒县某某路', named('疏勒县')],
  ['乌鲁木齐市天山区某某路', custom('乌鲁木齐市天山区')],
  ['12号，巴音郭楞蒙古自治州', custom('巴音郭楞蒙古自治州')],
  ['县里 3 号', {}],
  ['', {}],
])('detects the region of the address %j', (address, region) => {
  expect(detectRegionFromAddress(address)).toEqual(region);
});

it.each([
  ['喀什地区疏勒县', named('疏勒县')],
  ['和田地区', named('和田地区')],
  ['兵团五师', custom('兵团五师')],
  ['', named('')],
])('fills in the region picked as %j', (picked, region) => {
  expect(regionFromPicker(picked)).toEqual(region);
});

it('typing an address updates the region and remembers which address the position belongs to', () => {
  const form = { ...newCustomerForm(), address: '疏勒县', region: '和田县', latitude: 39, longitude: 76 };
  expect(typedAddress(form, '疏勒县')).toEqual({});
  const other = typedAddress(form, '疏勒');
  expect(other).toEqual({ address: '疏勒', formerAddress: '疏勒县' });
  expect(typedAddress({ ...form, ...other }, '疏勒县')).toMatchObject({ formerAddress: null });
  expect(typedAddress(form, '疏勒县1')).toMatchObject({ region: '疏勒县', formerAddress: '疏勒县' });
});

it.each([
  ['疏勒县', '人民路昆仑超市对面', '疏勒县'],
  ['兵团五师', '农贸市场旁', '兵团五师'],
  ['兵团五师', '莎车县农贸市场旁', '莎车县'],
  ['', '乌鲁木齐市天山区2号', '乌鲁木齐市天山区'],
  ['疏勒县', '乌鲁木齐市天山区2号', '乌鲁木齐市天山区'],
  ['泽普县', '泽普县农贸市场旁', '泽普县'],
])('with the region %j chosen, typing the address %s leaves %s', (picked, address, region) => {
  const fields = new FormFields(newCustomerForm());
  fields.change(regionFromPicker(picked));
  for (let end = 1; end <= address.length; end++)
    fields.change((form) => typedAddress(form, address.slice(0, end)));
  expect(regionOf(fields.current())).toBe(region);
});

it.each([
  ['2026-12-31', '2026-11-01'],
  ['2026-03-15', '2026-01-01'],
  ['2026-06-01', '2026-04-01'],
  ['2026-07-31', '2026-04-01'],
  ['2026-01-20', '2025-11-01'],
  ['2026-02-28', '2025-12-01'],
  // The usual renewal date has already passed.
  ['2025-10-31', '2025-10-31'],
])('a contract ending on %s gets the renewal date %s', (end, renewalDate) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2025, 9, 5) });
  expect(chosenContractEnd(end, new FormFields(newCustomerForm()))).toEqual({
    contractExpiryDate: end,
    renewalDate,
  });
});

const until = (contractExpiryDate: string) => ({ contractExpiryDate });
const renewedOn = (renewalDate: string) => ({ renewalDate });
const CONTRACT = { status: '我方已签约', ...until('2026-12-31'), ...renewedOn('2026-11-03') };
it.each<[string, today: string, stored: FormChanges, entered: FormChanges[], renewal: string]>([
  ['the customer renews early', '2026-10-05', CONTRACT, [until('2027-12-31')], '2027-11-01'],
  ['the customer renews late', '2027-01-05', CONTRACT, [until('2027-12-31')], '2027-11-01'],
  [
    'the customer renews on the planned day, which is in the new year',
    '2027-01-04',
    { ...until('2026-12-31'), ...renewedOn('2027-01-04') },
    [until('2027-12-31')],
    '2027-11-01',
  ],
  [
    'the customer renews in the old year, before a planned day in the new one',
    '2026-12-31',
    { ...until('2026-12-31'), ...renewedOn('2027-01-04') },
    [until('2027-12-31')],
    '2027-11-01',
  ],
  [
    'the user first chooses a wrong contract end',
    '2027-01-05',
    CONTRACT,
    [until('2027-03-31'), until('2027-12-31')],
    '2027-11-01',
  ],
  [
    'the user takes the new contract end back',
    '2026-10-05',
    CONTRACT,
    [until('2027-12-31'), until('2026-12-31')],
    '2026-11-03',
  ],
  ['the contract end is chosen again unchanged', '2026-12-05', CONTRACT, [until('2026-12-31')], '2026-11-03'],
  [
    'the user has chosen a renewal date',
    '2027-01-05',
    CONTRACT,
    [renewedOn('2027-05-05'), until('2028-12-31')],
    '2027-05-05',
  ],
  [
    'the user picks another status for a moment',
    '2027-01-05',
    CONTRACT,
    [until('2027-12-31'), { status: '无意向' }, { status: '我方已签约' }],
    '2027-11-01',
  ],
])('keeps or calculates the right renewal date when %s', (_, today, stored, entered, renewal) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${today}T10:00`) });
  const fields = new FormFields({ ...newCustomerForm(), ...stored });
  for (const changes of entered) {
    const { contractExpiryDate: end } = changes;
    fields.change(end ? chosenContractEnd(end, fields) : changes);
  }
  expect(fields.current()).toMatchObject({ renewalDate: renewal });
});

it('choosing a contract end replaces the renewal date that the status had suggested', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 5, 5) });
  const fields = new FormFields(newCustomerForm());
  fields.change({ status: '竞品已签约' });
  fields.suggest(defaultsForStatus(fields.current()));
  expect(chosenContractEnd('2027-03-31', fields)).toMatchObject({ renewalDate: '2027-01-01' });
});

it.each([
  [0, '2027-06-01', '2027-11-01'],
  [60, '2022-06-01', '2023-01-02'],
  [59, '2023-06-01', '2024-01-01'],
  // Contracts signed at the end of a year are for the next.
  [40, '2026-11-03', '2027-12-13'],
  [58, '2026-12-27', '2027-12-29'],
])(
  'a random renewal date %i days after 1 November is a future weekday: on %s it is %s',
  (offset, now, day) => {
    vi.spyOn(Math, 'random').mockReturnValue((offset + 0.5) / 61);
    expect(getDefaultRenewalDate(dateKeyToLocal(now)!)).toBe(day);
  },
);

it('a status fills in a contract or follow-up, but keeps an agreed price or planned follow-up', () => {
  const now = new Date(2026, 2, 5);
  const defaults = (status: string, form: FormChanges = {}) =>
    defaultsForStatus({ ...newCustomerForm(), ...form, status }, now);
  const contract = {
    contractDate: '2026-03-05',
    contractExpiryDate: '2027-12-31',
    renewalDate: expect.stringMatching(/^202[67]-(11|12|01)-/),
  };
  const process = { contractProcess: '全部流程办结', contractProcessDate: '2026-03-05' };
  const prices = { peakPrice: '0.3675', flatPrice: '0.21', valleyPrice: '0.0525' };
  const ours = { ...contract, ...process, ...prices, renewalStatus: '今年年底要续约' };
  expect(defaults('我方已签约', { contractDate: '2025-01-02' })).toEqual({ ...ours, fixedPrice: '0.21' });
  expect(defaults('我方已签约', { fixedPrice: '0.385' })).toEqual(ours);
  expect(defaults('竞品已签约')).toEqual(contract);
  expect(defaults('有意向')).toEqual({ followUpDate: '2026-03-05', followUpTime: '10:00' });
  expect([defaults('有意向', { followUpDate: '2026-04-01' }), defaults('无意向')]).toEqual([{}, {}]);
});

it.each([
  ['', '2027-11-01'],
  ['2026-12-31', '2026-11-01'],
  // The usual renewal date has already passed.
  ['2026-04-30', '2026-04-30'],
])('a signed contract ending on %j without a renewal date gets %j', (contractExpiryDate, renewalDate) => {
  const form = { ...newCustomerForm(), status: '我方已签约', contractExpiryDate };
  expect(defaultsForMissing(form, new Date(2026, 2, 5)).renewalDate).toBe(renewalDate);
});

it.each([
  ['0.3', '0.5250', '0.0750'],
  ['0', '', ''],
  ['面议', '', ''],
])('calculates the peak and valley prices from the flat price %j', (flat, peak, valley) => {
  expect(typedFlatPrice(flat)).toEqual({ flatPrice: flat, peakPrice: peak, valleyPrice: valley });
});
