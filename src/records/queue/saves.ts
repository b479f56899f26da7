import type { Owned } from '@/core/session/account';

/**
 * What a user saves is stored whole before anything is sent, and is never joined with another save: later ones stand
 * behind it. The backend takes it part by part. Four rules hold:
 *
 * - A part keeps its kind for ever, since phones hold it: no kind is renamed, and one that nobody makes any more stays
 *   registered.
 * - A part's key tells the same press when a form is tried again, what was sent before, and, by `presentId`, the id of
 *   what the backend has made of it. So a part keeps its key, too.
 * - Texts go before files, across all saves of a record.
 * - The pairs of ids are a memory that forgets the oldest. What may last longer follows them (`registerIdFollower`).
 *
 * The states of a save, and what ends them:
 *
 * - *Waiting*, once `add` has stored it. Deleted now, it leaves no trace.
 * - *Sent and unheard*, from its first attempt on, and after every restart: before it goes out again, a copy is looked
 *   for. `finish` takes out each part that the backend has taken; without parts the save is gone.
 * - *Refused*, with its first part; any other part is split off as a refused save of its own, and so are the fields of a
 *   change that somebody else has changed while it waited (`overtaken.ts`). It waits for `sendAgain`, `drop`, or a later
 *   change of the same fields.
 * - *Undone*, when `undo` or `dropCreate` deletes what may have arrived: the backend's copy is looked for and deleted.
 *
 * Beside these, a save is held while its user is asked about it, and stays here while it is not to be sent at all. What
 * a full phone cannot store has one attempt.
 */

export type Body = Record<string, unknown>;

/** What one save asks of the backend, step by step. Plain data; its kind names who sends it. */
export interface Part {
  kind: string;
  /** What the backend makes of it is remembered under this. */
  key: string;
  data: Body;
  /** What an earlier attempt sent in its place, which may have arrived unheard. */
  sent?: Body;
  /** Of a change: what the backend had last told of its fields, and what this phone has given it since. */
  before?: Body;
  /** The user has deleted it since; it may have arrived all the same. */
  isUndone?: boolean;
  /** The key of a part without which this one has no meaning. */
  after?: string;
}

type PartName = Pick<Part, 'kind' | 'key'>;

/** A part may have the key of another record, as the mark on a converted lead has: only both together name it. */
export const partName = ({ kind, key }: PartName): string => `${kind} ${key}`;

export const isSamePart = (one: PartName, other: PartName): boolean => partName(one) === partName(other);

export interface Save extends Owned {
  /** That of its first part: the form's own record or visit. */
  key: string;
  /** The record's id at that time; `presentId` answers its present one. */
  id: string;
  /** What messages call the record. */
  name?: string;
  time: string;
  parts: Part[];
  /** Of a new record: as lists show it. */
  view?: Body;
  /** The draft that it completes. */
  draft?: string;
  /** Attempts that found no answer. */
  tries: number;
  /** Why it is not sent any more by itself. */
  refused?: string;
  /** A full phone could not store it. */
  isUnstored?: boolean;
}

/** A waiting change as the version before this queue stored it. */
export interface OlderSave {
  op: 'create' | 'update';
  id: string;
  payload?: Body;
  view?: Body;
  createdAt: string;
  tries?: number;
}

/** Its two operations have become two kinds of parts. */
export const partOfOlder = (
  { op, id, payload: data = {}, createdAt }: OlderSave,
  create: string,
  change: string,
): Part =>
  op === 'create'
    ? { kind: create, key: id, data }
    : { kind: change, key: `change_${createdAt}_${id}`, data };

export const isOlder = (save: unknown): save is OlderSave => !Array.isArray((save as Save).parts);
