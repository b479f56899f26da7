/** Numbers as people type them into the forms of customers, visits and leads. */

const THOUSANDS_COMMA = /(?<=\d)[,，](?=\d{3}(?!\d))/g;

/** The number that the text begins with: "3-5万度电" → 3, "1,200" → 1200. Null when there is none. */
export function leadingNumber(value: unknown): number | null {
  const number = parseFloat(String(value ?? '').replace(THOUSANDS_COMMA, ''));
  return Number.isFinite(number) ? number : null;
}

/** What power costs at peak and at valley times, as parts of the flat price. */
const PEAK = 1.75;
const VALLEY = 0.25;

/** The prices that go with a flat price, as the form shows them; empty texts when it is no price. */
export function timeOfUsePrices(flat: unknown): { peak: string; valley: string } {
  const price = leadingNumber(flat) ?? 0;
  if (price <= 0) return { peak: '', valley: '' };
  return { peak: (price * PEAK).toFixed(4), valley: (price * VALLEY).toFixed(4) };
}
