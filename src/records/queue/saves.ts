import type { Owned } from '@/core/session/account';

/**
 * A save is stored as a whole before anything is sent, and the backend gets it part by part. Each rule has its
 * reason:
 *
 * | rule | example |
 * |---|---|
 * | Saves are never merged; later ones are sent after them | A visit is corrected while being sent |
 * | If a part is refused, the others are still sent | The backend refuses a price, but not the visit with it |
 * | A part keeps its kind, and each kind its `send` | The app is updated while the day's visits are waiting |
 * | A part keeps its key | A form saved twice on a bad connection creates one customer, not two |
 * | A part that may have arrived is looked for before it is sent again | The answer to a visit was lost |
 * | All texts of a record are sent before its files | Visits arrive although a photo takes minutes |
 * | Saves follow the backend's ids (`registerIdFollower`) | A visit refused in May is corrected in August |
 *
 * `docs/architecture.md` shows the states of a save, and what changes them.
 */

export type Body = Record<string, unknown>;

/** One step of a save. It is plain data; its kind determines how it is sent. */
export interface Part {
  kind: string;
  /** The id that the backend assigns is remembered under this key. */
  key: string;
  data: Body;
  /** For a form that is saved again on a full phone: what the first attempt sent. It may have arrived. */
  sent?: Body;
  /** For a change: the previous values of its fields on the backend, as far as this phone knows them. */
  before?: Body;
  /** For a change: a colleague has changed its fields since, and the user was told. */
  isConflict?: boolean;
  /** The user has deleted what this part creates, but it may have arrived. */
  isUndone?: boolean;
  /** The key of the part that this one depends on: a visit's pictures are dropped with the visit. */
  after?: string;
}

type PartName = Pick<Part, 'kind' | 'key'>;

/**
 * Identifies a part. The key alone isn't enough, since a part may have the key of another record, as the mark
 * on a converted lead does.
 */
export const partName = ({ kind, key }: PartName): string => `${kind} ${key}`;

export const isSamePart = (one: PartName, other: PartName): boolean => partName(one) === partName(other);

export interface Save extends Owned {
  /** The key of its first part: the form's own record or visit. */
  key: string;
  /** The record's id when it was saved. `presentId` returns the present one. */
  id: string;
  /** The record's name for messages. */
  name?: string;
  time: string;
  parts: Part[];
  /** The record for display: a new one as entered, an existing one as last known. */
  view?: Body;
  /** The id of the draft that this save completes. */
  draft?: string;
  /** Number of failed attempts, not counting refusals. */
  tries: number;
  /** Why it is no longer sent automatically. */
  refused?: string;
  /** Set if the phone is too full to store it. */
  isUnstored?: boolean;
}

/** An unsent change as stored by the version before this queue. */
export interface OlderSave {
  op: 'create' | 'update';
  id: string;
  payload?: Body;
  view?: Body;
  createdAt: string;
  tries?: number;
}

/** Converts an older change. Its two operations have become two kinds of parts. */
export const partOfOlder = (
  { op, id, payload: data = {}, createdAt }: OlderSave,
  create: string,
  change: string,
): Part =>
  op === 'create'
    ? { kind: create, key: id, data }
    : { kind: change, key: `change_${createdAt}_${id}`, data };

export const isOlder = (save: unknown): save is OlderSave => !Array.isArray((save as Save).parts);
