import { guessSubRegion, guessTopRegion, REGION_TREE } from '@/core/fields/regions';
import { dateKeyToLocal, todayKey, toLocalDateKey, workdayKey } from '@/core/lib/dateKeys';
import { QUICK_FOLLOW_UP_TIME, quickFollowUpDate } from '@/records/vocabulary/followupDates';
import { timeOfUsePrices } from '@/records/vocabulary/typedNumbers';
import { SIGNED_WITH_US, shouldShowFollowUpSchedule } from '@/records/vocabulary/vocabularies';

import { CUSTOM_REGION, type CustomerForm, type FormChanges, isUnderContract } from './customerFormState';
import type { FormFields } from './FormFields';

/** What the form fills in by itself. Each rule returns the fields that change with an entry of the user. */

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

/** Returns the region whose full name occurs in the text. */
export const regionNamedIn = (text: string): string | undefined =>
  [...REGIONS_IN_ADDRESSES, ...PICKED_REGIONS].find((name) => text.includes(name));

export function detectRegionFromAddress(address: string): FormChanges {
  const known = REGIONS_IN_ADDRESSES.find((name) => address.includes(name));
  if (known) return { region: known, customRegion: '' };
  const other = PLACE_NAME.exec(address)?.[0];
  return other ? { region: CUSTOM_REGION, customRegion: other } : {};
}

/**
 * Returns the region to enter for `picked`, the answer of the region picker: nothing, a typed name, or a
 * region with or without its sub-region.
 */
export function regionFromPicker(picked: string): FormChanges {
  if (!picked) return { region: '', customRegion: '' };
  const top = guessTopRegion(picked);
  if (!top) return { region: CUSTOM_REGION, customRegion: picked };
  return { region: guessSubRegion(picked) || top, customRegion: '' };
}

/** Tells whether the region was chosen, not merely found in the address typed so far. */
const isRegionChosen = ({ region, customRegion, address }: CustomerForm): boolean =>
  region === CUSTOM_REGION ? !address.includes(customRegion) : region !== '';

/** Changes the address. The position found for the old one applies only while the new one extends it. */
export function typedAddress(form: CustomerForm, address: string): FormChanges {
  if (address === form.address) return {};
  const found = address.length >= LEAST_ADDRESS ? detectRegionFromAddress(address) : {};
  // 昆仑超市 and 团结小区 look like regions, too. So only an address that names another region of the territory
  // replaces a chosen one.
  const isElsewhere = regionNamedIn(address) && !address.includes(form.region);
  const isInDoubt = found.region === CUSTOM_REGION && !isElsewhere;
  const region = isInDoubt && isRegionChosen(form) ? {} : found;
  const formerAddress = form.formerAddress ?? form.address;
  return { address, formerAddress: address === formerAddress ? null : formerAddress, ...region };
}

/**
 * Returns a random weekday in the last two months of the year, so that renewals don't all fall on one day.
 * Contracts signed in these months are for the next year, and so is their renewal.
 */
export function getDefaultRenewalDate(now = new Date()): string {
  const offset = Math.floor(Math.random() * 61);
  const year = now.getMonth() < 10 ? now.getFullYear() : now.getFullYear() + 1;
  return workdayKey(new Date(year, 10, 1 + offset));
}

/** Default prices of a newly signed customer, in yuan per kWh. */
const FLAT_PRICE = '0.21';
const USUAL_PRICES = {
  peakPrice: '0.3675',
  flatPrice: FLAT_PRICE,
  valleyPrice: '0.0525',
  fixedPrice: FLAT_PRICE,
};

/** Returns the `usual` values of the fields that are still empty. */
const missing = (form: CustomerForm, usual: FormChanges): FormChanges =>
  Object.fromEntries(Object.entries(usual).filter(([field]) => !form[field as keyof CustomerForm]));

/** Returns the contract that the form fills in when a customer signs. It replaces an expired one. */
export function signedContract(form: CustomerForm, renewalDate: string, now: Date): FormChanges {
  if (!isUnderContract(form.status)) return {};
  const today = toLocalDateKey(now);
  const contract = { contractDate: today, contractExpiryDate: `${now.getFullYear() + 1}-12-31`, renewalDate };
  if (form.status !== SIGNED_WITH_US) return contract;
  return {
    ...contract,
    // A customer who renews keeps the price until another one is typed.
    ...missing(form, USUAL_PRICES),
    contractProcess: '全部流程办结',
    contractProcessDate: today,
    renewalStatus: '今年年底要续约',
  };
}

/** Returns the defaults for a status that the user has chosen. */
export function defaultsForStatus(form: CustomerForm, now = new Date()): FormChanges {
  const lacksFollowUp = shouldShowFollowUpSchedule(form.status) && !form.followUpDate;
  const followUp = lacksFollowUp && { followUpDate: toLocalDateKey(now), followUpTime: '10:00' };
  return { ...signedContract(form, getDefaultRenewalDate(now), now), ...followUp };
}

/** Returns defaults for what a stored customer lacks. Lists often name the region only in the address. */
export function defaultsForMissing(form: CustomerForm, now = new Date()): FormChanges {
  const region = form.region ? undefined : regionNamedIn(form.address);
  return { ...(region && { region }), ...missingInContract(form, now) };
}

/** Returns defaults for contract fields that the form didn't ask for when the customer signed. */
function missingInContract(form: CustomerForm, now: Date): FormChanges {
  if (form.status !== SIGNED_WITH_US) return {};
  const contractExpiryDate = `${now.getFullYear() + 1}-12-31`;
  // The signing date stays empty: it is unknown, and today's date would count as a contract of this month.
  return missing(form, {
    contractExpiryDate,
    // Imported customers have only the end of the contract, from which the renewal date follows.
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

/** Months between the renewal and the end of the contract, by the month of that end; two for all others. */
const MONTHS_AHEAD: Readonly<Record<number, number>> = { 7: 3, 12: 1 };

/**
 * Returns the renewal date for the end of a contract. If it has already passed, the end itself is used, so that
 * the renewal doesn't show as missed.
 */
function renewalBefore(expiryDate: string, today = todayKey()): string {
  const expiry = dateKeyToLocal(expiryDate);
  if (!expiry) return '';
  const ahead = MONTHS_AHEAD[expiry.getMonth() + 1] ?? 2;
  const renewal = toLocalDateKey(new Date(expiry.getFullYear(), expiry.getMonth() - ahead, 1));
  return renewal < today ? expiryDate : renewal;
}

/** Changes the contract's end, and its renewal date unless the user has chosen one in this form. */
export function chosenContractEnd(end: string, fields: FormFields): FormChanges {
  const { baseline: stored, withoutSuggestions } = fields;
  const { contractExpiryDate: former, renewalDate } = withoutSuggestions;
  // A renewal date that came with the previously chosen end wasn't chosen by the user.
  const isRenewalChosen = ![stored.renewalDate, renewalBefore(former)].includes(renewalDate);
  if (isRenewalChosen || end === fields.current().contractExpiryDate) return { contractExpiryDate: end };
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

/** Appends a template on a line of its own. */
export const withTemplate = (content: string, template: string): string =>
  content ? `${content}\n${template}` : template;
