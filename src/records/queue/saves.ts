/** One save of the user, stored whole before anything is sent. It is never joined with another: later ones stand behind it. */
export type Body = Record<string, unknown>;

/** What one save asks of the backend, step by step. Plain data; its kind names who sends it. */
export interface Part {
  kind: string;
  /** What the backend makes of it is remembered under this. */
  key: string;
  data: Body;
  /** What an earlier attempt sent in its place, which may have arrived unheard. */
  sent?: Body;
  /** The user has deleted it since; it may have arrived all the same. */
  isUndone?: boolean;
  /** The key of a part without which this one has no meaning. */
  after?: string;
}

type PartName = Pick<Part, 'kind' | 'key'>;

/** Earlier versions gave one key to parts of several kinds: only both together name a part. */
export const partName = ({ kind, key }: PartName): string => `${kind} ${key}`;

export const isSamePart = (one: PartName, other: PartName): boolean => partName(one) === partName(other);

export interface Save {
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
  /** Whose save it is; without one it belongs to whoever is signed in. */
  account?: string;
  /** Attempts that found no answer. */
  tries: number;
  /** Why it is not sent any more by itself. */
  refused?: string;
}

/** A waiting change as earlier versions stored it. */
export interface OlderSave {
  op: 'create' | 'update';
  id: string;
  payload?: Body;
  unanswered?: Body;
  view?: Body;
  createdAt: string;
  tries?: number;
  account?: string;
  steps?: { kind: string; key: string; data: Body }[];
}

/** The kinds of part that every queue has: one makes a record, the other changes one. */
export interface RecordKinds {
  create: string;
  change: string;
}

export function fromOlder(older: OlderSave, { create, change }: RecordKinds): Save {
  const { op, id, payload = {}, unanswered, view, createdAt, tries = 0, account, steps = [] } = older;
  const parts = steps.map(({ kind, key, data: { isDeleted, ...data } }): Part => {
    // Deleted after it may have been sent.
    return { kind, key, data, ...(isDeleted === true && { isUndone: true }) };
  });
  if (op === 'create') {
    parts.unshift({ kind: create, key: id, data: payload, ...(unanswered && { sent: unanswered }) });
  } else if (Object.keys(payload).length > 0) {
    parts.unshift({ kind: change, key: `change_${createdAt}_${id}`, data: payload });
  }
  return { key: parts[0]?.key ?? id, id, time: createdAt, parts, tries, account, view };
}

export const isOlder = (save: unknown): save is OlderSave => !Array.isArray((save as Save).parts);
