import { accountList } from '@/core/session/account';
import { jsonList } from '@/core/storage/jsonEntry';

/**
 * A list that comes again tells customers as they were before somebody corrected them. So the phone remembers whom each
 * line was about: by its digest, since lines are full of personal data.
 */
interface ListedLine {
  /** The customer's. */
  id: string;
  line: string;
}

export type ListedLines = readonly ListedLine[];

const stored = accountList(jsonList<ListedLine>('listed_customers', { unreadableIsEmpty: true }));

export const readListedLines = (): Promise<ListedLines> => stored.read();

export async function addListedLines(lines: ListedLines): Promise<void> {
  if (lines.length > 0) await stored.change((known) => [...known, ...lines]);
}

/** After a merge the kept customer is known by the other's lines, too. */
export async function handListedOver(fromId: string, toId: string): Promise<void> {
  await stored.change((known) =>
    known.some(({ id }) => id === fromId)
      ? known.map((item) => (item.id === fromId ? { ...item, id: toId } : item))
      : known,
  );
}

export const forgetListedLines = (): Promise<void> => stored.write([]);
