import { pricingModeOf } from '@/records/base/customerFields';
import { type Fields, firstNonNull, lookUp, trimmedText } from '@/records/base/fields';

/** Reads a price, which may be a number or text such as "0.42元". Returns null unless it is above zero. */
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

/** Returns the single price that represents the quote of a lead or customer; null when there is none. */
export function getLeadQuotePrice(record: Fields): number | null {
  const timeOfUse = firstPrice(record, 'flat_price', 'peak_price', 'valley_price');
  const mode = trimmedText(firstNonNull(record, 'price_mode', 'pricing_mode'));
  if (TIME_OF_USE_MODE.test(mode)) return timeOfUse;
  return firstPrice(record, 'fixed_price', 'contract_price') ?? timeOfUse;
}

/**
 * Returns a test for a typed range of prices, including both ends. An end that isn't a number is open; returns
 * null when both are.
 */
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

/**
 * Prices of the other pricing mode that earlier versions stored when a customer signed. The form had filled
 * them in without showing them.
 */
const LEFT_OVER: Readonly<Record<string, Readonly<Record<string, number>>>> = {
  tou: { contract_price: 0.21 },
  fixed: { peak_price: 0.3675, flat_price: 0.21, valley_price: 0.0525 },
};

/**
 * Returns a customer for reports and exports: with the pricing mode, and without prices that were never agreed
 * on.
 */
export function withAgreedPrices<Record extends Fields>(customer: Record): Record {
  const pricing_mode = pricingModeOf(customer);
  const left = Object.entries(lookUp(LEFT_OVER, pricing_mode) ?? {}).filter(
    ([field, price]) => Number(customer[field]) === price,
  );
  return { ...customer, pricing_mode, ...Object.fromEntries(left.map(([field]) => [field, null])) };
}
