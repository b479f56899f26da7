import { textEntry } from '@/core/storage/textEntry';

import {
  type CustomerVariable,
  FOOTER_MARKER,
  GLOBAL_VARIABLES,
  type GlobalVariable,
  PER_CUSTOMER_VARIABLES,
} from './shareVariables';

/** The text that the user shares in place of the classic one; empty while there is none. */
export const customShareText = textEntry('@custom_share_text');

/** The empty text is no template. */
export const storeShareTemplate = (text: string): Promise<void> =>
  text ? customShareText.write(text) : customShareText.remove();

/** As they are to be read, with their units: "3个". */
export type GlobalValues = Record<GlobalVariable, string>;
/** What is left out is the empty text. */
export type CustomerValues = Partial<Record<CustomerVariable, string>>;

/** The global ones come first, so that "@电话拜访数" is not read as "@电话". */
const VARIABLE = new RegExp([...GLOBAL_VARIABLES, ...PER_CUSTOMER_VARIABLES].join('|'), 'g');

const isPerCustomer = (variable: string): variable is CustomerVariable =>
  (PER_CUSTOMER_VARIABLES as string[]).includes(variable);

const isCustomerLine = (line: string): boolean => line.match(VARIABLE)?.some(isPerCustomer) ?? false;

/**
 * The lines from the first to the last with a customer's variable repeat for each customer; what follows the footer
 * marker comes last. Values go in as plain text and are never read again: a name may hold "$&" or "@电话".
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
