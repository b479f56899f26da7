import { accountList } from '@/core/session/account';
import { jsonList } from '@/core/storage/jsonEntry';
import { registerIdFollower, withPresentIds } from '@/records/queue';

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

/** Five long lists a week fill that in some years. */
const MOST = 50_000;

const change = (work: (lines: ListedLine[]) => ListedLine[]) =>
  stored.change((lines) => work(withPresentIds(lines, 'id')));

/** A customer who was new on this phone gets another id later. */
registerIdFollower(() => change((lines) => lines));

export const readListedLines = async (): Promise<ListedLines> => withPresentIds(await stored.read(), 'id');

/** `unknownAmong` answers the lines that are not known yet: another import may just have brought them. */
export async function addListedLines(unknownAmong: (known: ListedLines) => ListedLines): Promise<void> {
  await change((known) => {
    const added = unknownAmong(known);
    return added.length > 0 ? [...known, ...added].slice(-MOST) : known;
  });
}

/** After a merge the kept customer is known by the other's lines, too. */
export async function handListedOver(fromId: string, toId: string): Promise<void> {
  await change((known) =>
    known.some(({ id }) => id === fromId)
      ? known.map((item) => (item.id === fromId ? { ...item, id: toId } : item))
      : known,
  );
}

export const forgetListedLines = (): Promise<void> => stored.write([]);
