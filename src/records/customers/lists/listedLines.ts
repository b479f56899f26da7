import { accountList } from '@/core/session/account';
import { jsonList } from '@/core/storage/jsonEntry';
import { registerIdFollower, withPresentIds } from '@/records/queue';

/**
 * When a list is imported again, it has customers as they were before somebody corrected them. So the phone
 * remembers which customer each line belongs to. It stores a hash of the line, since lines are full of personal
 * data.
 */
interface ListedLine {
  /** The customer's id. */
  id: string;
  line: string;
}

export type ListedLines = readonly ListedLine[];

const stored = accountList(jsonList<ListedLine>('listed_customers', { unreadableIsEmpty: true }));

/** Maximum number of lines: enough for some years with five long lists a week. */
const MOST = 50_000;

const change = (work: (lines: ListedLine[]) => ListedLine[]) =>
  stored.change((lines) => work(withPresentIds(lines, 'id')));

/** A customer created on this phone gets another id later. */
registerIdFollower(() => change((lines) => lines));

export const readListedLines = async (): Promise<ListedLines> => withPresentIds(await stored.read(), 'id');

/**
 * Stores new lines. `unknownAmong` gets the stored ones and returns those that are missing, since another
 * import may just have added some.
 */
export async function addListedLines(unknownAmong: (known: ListedLines) => ListedLines): Promise<void> {
  await change((known) => {
    const added = unknownAmong(known);
    return added.length > 0 ? [...known, ...added].slice(-MOST) : known;
  });
}

/** After a merge, assigns the removed customer's lines to the one that is kept. */
export async function reassignListedLines(fromId: string, toId: string): Promise<void> {
  await change((known) =>
    known.some(({ id }) => id === fromId)
      ? known.map((item) => (item.id === fromId ? { ...item, id: toId } : item))
      : known,
  );
}

export const forgetListedLines = (): Promise<void> => stored.write([]);
