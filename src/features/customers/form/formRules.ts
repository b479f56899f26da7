import { guessSubRegion, guessTopRegion, REGION_TREE } from '@/core/fields/regions';
import { dateKeyToLocal, todayKey, toLocalDateKey, workdayKey } from '@/core/lib/dateKeys';
import { QUICK_FOLLOW_UP_TIME, quickFollowUpDate } from '@/records/vocabulary/followupDates';
import { timeOfUsePrices } from '@/records/vocabulary/typedNumbers';
import { SIGNED_WITH_US, shouldShowFollowUpSchedule } from '@/records/vocabulary/vocabularies';

import { CUSTOM_REGION, type CustomerForm, type FormChanges, isUnderContract } from './customerFormState';
import type { FormFields } from './FormFields';

/** What the form fills in by itself: each answers the fields that an entry of the user changes. */

/** Counties and cities that an address is searched for, in this order. */
const REGIONS_IN_ADDRESSES = `
  喀什市 疏勒县 疏附县 伽师县 阿克陶县 英吉沙县 莎车县 叶城县 麦盖提县 岳普湖县 塔什库尔干 巴楚县 图木舒克
  和田市 和田县 墨玉县 皮山县 洛浦县 策勒县 于田县 民丰县
  阿克苏市 温宿县 库车市 沙雅县 新和县 拜城县 乌什县 阿瓦提县 柯坪县
  阿图什市 阿合奇县 乌恰县
`
  .trim()
  .split(/\s+/);

/** From the start of a run of Chinese characters to the last ending of a place name in it. */
const PLACE_NAME = /[\u4e00-\u9fa5]+(?:市|县|区|自治州)/;

/** A shorter address names no region yet. */
const LEAST_ADDRESS = 4;

/** All that the region picker offers, the smaller before the larger. */
const PICKED_REGIONS = [
  ...REGION_TREE.flatMap(({ subRegions }) => subRegions.filter((name) => name !== '其他')),
  ...REGION_TREE.map(({ name }) => name),
];

/** The region that a text names in full, as the form stores it. */
export const regionNamedIn = (text: string): string | undefined =>
  [...REGIONS_IN_ADDRESSES, ...PICKED_REGIONS].find((name) => text.includes(name));

export function detectRegionFromAddress(address: string): FormChanges {
  const known = REGIONS_IN_ADDRESSES.find((name) => address.includes(name));
  if (known) return { region: known, customRegion: '' };
  const other = PLACE_NAME.exec(address)?.[0];
  return other ? { region: CUSTOM_REGION, customRegion: other } : {};
}

/** `picked` is what the region picker answers: nothing, a typed name, or a top region with or without its part. */
export function regionFromPicker(picked: string): FormChanges {
  if (!picked) return { region: '', customRegion: '' };
  const top = guessTopRegion(picked);
  if (!top) return { region: CUSTOM_REGION, customRegion: picked };
  return { region: guessSubRegion(picked) || top, customRegion: '' };
}

/** The position that was found before counts only while the typed address completes its own. */
export function typedAddress(form: CustomerForm, address: string): FormChanges {
  if (address === form.address) return {};
  const region = address.length >= LEAST_ADDRESS ? detectRegionFromAddress(address) : {};
  const formerAddress = form.formerAddress ?? form.address;
  return { address, formerAddress: address === formerAddress ? null : formerAddress, ...region };
}

/**
 * Any weekday of the year's last two months, so that renewals don't all fall on one day. Who signs in these months does so
 * for the year that follows: the renewal is next year's.
 */
export function getDefaultRenewalDate(now = new Date()): string {
  const offset = Math.floor(Math.random() * 61);
  const year = now.getMonth() < 10 ? now.getFullYear() : now.getFullYear() + 1;
  return workdayKey(new Date(year, 10, 1 + offset));
}

/** What a newly signed customer pays, in yuan for a kWh. */
const FLAT_PRICE = '0.21';
const USUAL_PRICES = {
  peakPrice: '0.3675',
  flatPrice: FLAT_PRICE,
  valleyPrice: '0.0525',
  fixedPrice: FLAT_PRICE,
};

/** Those for which the form has nothing yet. */
const missing = (form: CustomerForm, usual: FormChanges): FormChanges =>
  Object.fromEntries(Object.entries(usual).filter(([field]) => !form[field as keyof CustomerForm]));

/** What comes with a signature, in the place of a contract that has expired. */
export function signedContract(form: CustomerForm, renewalDate: string, now: Date): FormChanges {
  if (!isUnderContract(form.status)) return {};
  const today = toLocalDateKey(now);
  const contract = { contractDate: today, contractExpiryDate: `${now.getFullYear() + 1}-12-31`, renewalDate };
  if (form.status !== SIGNED_WITH_US) return contract;
  return {
    ...contract,
    // Who renews keeps the price until another is typed.
    ...missing(form, USUAL_PRICES),
    contractProcess: '全部流程办结',
    contractProcessDate: today,
    renewalStatus: '今年年底要续约',
  };
}

/** What comes with a status that the user has chosen. */
export function broughtBy(form: CustomerForm, now = new Date()): FormChanges {
  const isDue = shouldShowFollowUpSchedule(form.status) && !form.followUpDate;
  const followUp = isDue && { followUpDate: toLocalDateKey(now), followUpTime: '10:00' };
  return { ...signedContract(form, getDefaultRenewalDate(now), now), ...followUp };
}

/** What a stored customer lacks: lists often name the region in the address alone. */
export function missingIn(form: CustomerForm, now = new Date()): FormChanges {
  const region = form.region ? undefined : regionNamedIn(form.address);
  return { ...(region && { region }), ...missingInContract(form, now) };
}

/** What was not asked for yet when the customer signed. */
function missingInContract(form: CustomerForm, now: Date): FormChanges {
  if (form.status !== SIGNED_WITH_US) return {};
  const contractExpiryDate = `${now.getFullYear() + 1}-12-31`;
  // The day of the signature stays open: nobody knows it, and today's would count for this month.
  return missing(form, {
    contractExpiryDate,
    // Customers of a list have the contract's end alone: the renewal comes before that.
    renewalDate: renewalBefore(form.contractExpiryDate || contractExpiryDate, toLocalDateKey(now)),
    contractProcess: '全部流程办结',
    renewalStatus: '今年年底要续约',
    fixedPrice: '0.36',
  });
}

export const chosenPricingMode = (form: CustomerForm, mode: string): FormChanges => {
  const pricingMode = mode === 'fixed' ? 'fixed' : 'tou';
  return pricingMode === 'fixed' && !form.fixedPrice
    ? { pricingMode, fixedPrice: FLAT_PRICE }
    : { pricingMode };
};

export function typedFlatPrice(flatPrice: string): FormChanges {
  const { peak, valley } = timeOfUsePrices(flatPrice);
  return { flatPrice, peakPrice: peak, valleyPrice: valley };
}

export const chosenProcess = (form: CustomerForm, contractProcess: string): FormChanges => ({
  contractProcess,
  ...(!form.contractProcessDate && { contractProcessDate: todayKey() }),
});

/** By how many months the renewal comes before a contract that expires in this month; in all others by two. */
const MONTHS_AHEAD: Readonly<Record<number, number>> = { 7: 3, 12: 1 };

/** In the contract's last weeks it is the end itself: nobody has missed a day that was not planned. */
function renewalBefore(expiryDate: string, today = todayKey()): string {
  const expiry = dateKeyToLocal(expiryDate);
  if (!expiry) return '';
  const ahead = MONTHS_AHEAD[expiry.getMonth() + 1] ?? 2;
  const renewal = toLocalDateKey(new Date(expiry.getFullYear(), expiry.getMonth() - ahead, 1));
  return renewal < today ? expiryDate : renewal;
}

/** With another end of the contract comes another renewal, unless the user has planned one here. */
export function chosenEnd(end: string, fields: FormFields): FormChanges {
  const { untouched: stored, withoutSuggestions } = fields;
  const { contractExpiryDate: former, renewalDate } = withoutSuggestions;
  // The end chosen before may have been a slip: nobody has planned what came with it.
  const isPlanned = ![stored.renewalDate, renewalBefore(former)].includes(renewalDate);
  if (isPlanned || end === fields.current().contractExpiryDate) return { contractExpiryDate: end };
  const storedRenewal = end === stored.contractExpiryDate && stored.renewalDate;
  return { contractExpiryDate: end, renewalDate: storedRenewal || renewalBefore(end) };
}

export const quickFollowUp = (kind: string): FormChanges => ({
  followUpDate: quickFollowUpDate(kind),
  followUpTime: QUICK_FOLLOW_UP_TIME,
});

const ACCOUNT_DIGITS = 13;

export const accountNumber = (typed: string): string => typed.replace(/\D/g, '').slice(0, ACCOUNT_DIGITS);

export const percentage = (typed: string): string => typed.replace(/[^\d.]/g, '');

/** A template goes on a line of its own. */
export const withTemplate = (content: string, template: string): string =>
  content ? `${content}\n${template}` : template;
