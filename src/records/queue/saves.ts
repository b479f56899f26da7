import type { Owned } from '@/core/session/account';

/**
 * A save is stored whole before anything is sent, and the backend takes it part by part. Each rule has a case that earned
 * it:
 *
 * | rule | case |
 * |---|---|
 * | Saves are never joined: later ones stand behind | A visit is corrected while it is on its way |
 * | A refused part leaves the others their way | The backend refuses a price, but not the visit beside it |
 * | A part keeps its kind, and a kind its sender | The app is updated with the day's visits still waiting |
 * | A part keeps its key | A form that is pressed again on a bad line makes one customer, not two |
 * | Once sent, a part is looked for before it goes again | The answer to a visit was lost in a lift |
 * | All texts of a record go before its files | On a thin line the visits arrive, though a photo takes minutes |
 * | Saves follow the backend's ids (`registerIdFollower`) | A visit refused in May is corrected in August |
 *
 * `docs/architecture.md` draws the states of a save, and who moves it on.
 */

export type Body = Record<string, unknown>;

/** What one save asks of the backend, step by step. Plain data; its kind names who sends it. */
export interface Part {
  kind: string;
  /** What the backend makes of it is remembered under this. */
  key: string;
  data: Body;
  /** Of a form that is pressed again on a full phone: what the first press sent, which may have arrived. */
  sent?: Body;
  /** Of a change: what its fields held on the backend, as far as this phone knows. */
  before?: Body;
  /** Of a change: a colleague has changed its fields since, and its user was told. */
  isOvertaken?: boolean;
  /** Its user has deleted it since; it may have arrived all the same. */
  isUndone?: boolean;
  /** The key of the part that it hangs on: a visit's pictures go with the visit. */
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
