/** Numbers as people type them into the forms of customers, visits and leads. */

const THOUSANDS_COMMA = /(?<=\d)[,，](?=\d{3}(?!\d))/g;

/** Returns the number at the beginning of a text: "3-5万度电" → 3, "1,200" → 1200. Null when there is none. */
export function leadingNumber(value: unknown): number | null {
  const number = parseFloat(String(value ?? '').replace(THOUSANDS_COMMA, ''));
  return Number.isFinite(number) ? number : null;
}

/** Peak and valley prices as multiples of the flat price. */
const PEAK = 1.75;
const VALLEY = 0.25;

/**
 * Returns the peak and valley prices for a flat price, formatted for the form. Empty strings when it isn't a
 * price.
 */
export function timeOfUsePrices(flat: unknown): { peak: string; valley: string } {
  const price = leadingNumber(flat) ?? 0;
  if (price <= 0) return { peak: '', valley: '' };
  return { peak: (price * PEAK).toFixed(4), valley: (price * VALLEY).toFixed(4) };
}
