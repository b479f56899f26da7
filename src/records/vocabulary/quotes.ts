import { pricingModeOf } from '@/records/base/customerFields';
import { type Fields, firstPresent, lookUp, trimmedText } from '@/records/base/fields';

/** Prices come as numbers or as typed text such as "0.42元"; only those above zero are prices. */
function readPrice(value: unknown): number | null {
  const price = Number(trimmedText(value).replace(/[^\d.-]/g, ''));
  return price > 0 ? price : null;
}

function firstPrice(record: Fields, ...names: string[]): number | null {
  for (const name of names) {
    const price = readPrice(record[name]);
    if (price !== null) return price;
  }
  return null;
}

const TIME_OF_USE_MODE = /峰平谷|峰谷|分时|tou|peak/i;

/** The one price that stands for a lead's or customer's quote; null when there is none. */
export function getLeadQuotePrice(record: Fields): number | null {
  const timeOfUse = firstPrice(record, 'flat_price', 'peak_price', 'valley_price');
  const mode = trimmedText(firstPresent(record, 'price_mode', 'pricing_mode'));
  if (TIME_OF_USE_MODE.test(mode)) return timeOfUse;
  return firstPrice(record, 'fixed_price', 'contract_price') ?? timeOfUse;
}

/** The test of a range as it was typed, both ends included; an end that is no number is open. Null when both are. */
export function quoteRangeTest(lowest: string, highest: string): ((record: Fields) => boolean) | null {
  const [from, to] = [lowest, highest].map((text) =>
    text.trim() && Number.isFinite(Number(text)) ? Number(text) : null,
  );
  if (from == null && to == null) return null;
  return (record) => {
    const price = getLeadQuotePrice(record);
    return price !== null && price >= (from ?? -Infinity) && price <= (to ?? Infinity);
  };
}

/** What earlier versions stored with a signature for the other pricing mode: the form had suggested it, unseen. */
const LEFT_OVER: Readonly<Record<string, Readonly<Record<string, number>>>> = {
  tou: { contract_price: 0.21 },
  fixed: { peak_price: 0.3675, flat_price: 0.21, valley_price: 0.0525 },
};

/** A customer as it is reported, with the mode of its prices, and without those that nobody has agreed on. */
export function withAgreedPrices<Record extends Fields>(customer: Record): Record {
  const pricing_mode = pricingModeOf(customer);
  const left = Object.entries(lookUp(LEFT_OVER, pricing_mode) ?? {}).filter(
    ([field, price]) => Number(customer[field]) === price,
  );
  return { ...customer, pricing_mode, ...Object.fromEntries(left.map(([field]) => [field, null])) };
}
