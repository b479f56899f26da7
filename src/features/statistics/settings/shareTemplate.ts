import { textEntry } from '@/core/storage/textEntry';

import {
  type CustomerVariable,
  FOOTER_MARKER,
  GLOBAL_VARIABLES,
  type GlobalVariable,
  PER_CUSTOMER_VARIABLES,
} from './shareVariables';

/** The user's own template, shared instead of the classic text; empty when there is none. */
export const customShareText = textEntry('@custom_share_text');

/** Stores the template. An empty text removes it. */
export const storeShareTemplate = (text: string): Promise<void> =>
  text ? customShareText.write(text) : customShareText.remove();

/** Values with their units, such as "3个". */
export type GlobalValues = Record<GlobalVariable, string>;
/** Missing values become empty text. */
export type CustomerValues = Partial<Record<CustomerVariable, string>>;

/** The global ones come first, so that "@电话拜访数" is not read as "@电话". */
const VARIABLE = new RegExp([...GLOBAL_VARIABLES, ...PER_CUSTOMER_VARIABLES].join('|'), 'g');

const isPerCustomer = (variable: string): variable is CustomerVariable =>
  (PER_CUSTOMER_VARIABLES as string[]).includes(variable);

const isCustomerLine = (line: string): boolean => line.match(VARIABLE)?.some(isPerCustomer) ?? false;

/**
 * Fills in a template. The lines from the first to the last with a customer variable are repeated for each
 * customer; the text after the footer marker comes last. Values are inserted literally, as a name may contain
 * "$&" or "@电话".
 */
export function fillShareTemplate(
  template: string,
  globals: GlobalValues,
  customers: readonly CustomerValues[],
): string {
  const fill = (text: string, ofCustomer: (variable: CustomerVariable) => string | undefined = () => '') =>
    text.replace(
      VARIABLE,
      (variable) =>
        (isPerCustomer(variable) ? ofCustomer(variable) : globals[variable as GlobalVariable]) ?? '',
    );

  const [body = '', ...behindMarker] = template.split(FOOTER_MARKER);
  const lines = body.split('\n');
  const [first, end] = [lines.findIndex(isCustomerLine), lines.findLastIndex(isCustomerLine) + 1];
  const block = lines.slice(first, end).join('\n');
  const parts =
    first < 0 || customers.length === 0
      ? [fill(body)]
      : [
          ...lines.slice(0, first).map((line) => fill(line)),
          ...customers.map((customer) => fill(block, (variable) => customer[variable])),
          ...lines.slice(end).map((line) => fill(line)),
        ];

  const footer = fill(behindMarker.join(FOOTER_MARKER), (asWritten) => asWritten);
  return (footer ? [...parts, footer] : parts).join('\n');
}
