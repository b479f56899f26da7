import { RefusedError } from '@/records/base/requests';

import type { Body, Part, Save } from './saves';

/** What the function that sends a part receives. */
export interface SendContext {
  /** The record's id on the backend; for a new record, the phone's id. */
  id: string;
  part: Part;
  /** When the user saved it. */
  time: string;
  /** An earlier attempt may have arrived without an answer, so a copy has to be looked for first. */
  mayBeDone: boolean;
  /** Fails if somebody else has signed in. Await this before every further request. */
  check(): Promise<void>;
}

/** How a change of fields is compared with its record. Each field has a single name here. */
export interface ComparisonRules {
  /** Converts fields to what the backend returns for them, without those that the app sets by itself. */
  backendValues(fields: Body): Body;
  /** Returns the record as the backend last sent it. */
  known(id: string): object | null;
  /** Reads the present record; null if the backend doesn't show it. */
  read(id: string): Promise<object | null>;
  /** Returns a field's title; undefined if users don't see the field. */
  titleOf(name: string): string | undefined;
  /** Names of fields that make sense only together. */
  together: readonly (readonly string[])[];
  /**
   * Names of list fields. Only what was added or removed is sent for these, so that nobody's work is
   * overwritten.
   */
  lists?: readonly string[];
}

interface PartKind {
  /**
   * Sends the part and returns the id of what the backend has created. A refusal is thrown as a `RefusedError`.
   */
  send(context: SendContext): Promise<string | void>;
  /** Deletes on the backend what may have arrived of the part. */
  undo?(context: SendContext): Promise<void>;
  /** Names what a change of fields applies to, such as the customer or a certain visit. */
  target?(data: Body): string;
  /**
   * Returns the single name of a changed field that may have several, or null for one that changes nothing by
   * itself, such as the author. Missing for a change that replaces everything.
   */
  fieldOf?(name: string): string | null;
  /** Set if a change that has waited has to be compared with its record first. */
  comparison?: ComparisonRules;
  /** Set if this part creates the record. Nothing else of the record can be sent before it. */
  isRecord?: boolean;
  /** Set for pictures and files, which are sent after the texts of all records. */
  isFile?: boolean;
  /**
   * Tells whether the part is to stay on the phone for now, as far as the phone knows. It then counts as saved,
   * not as waiting.
   */
  staysHere?(data: Body): boolean;
  /** Prepares the data before it is stored, so that the files it refers to last as long as the queue. */
  keep?(data: Body): Promise<Body>;
  /** Does the work of the part at once, in the offline edition. */
  onPhone?(id: string, part: Part): Promise<void>;
}

/**
 * Thrown by a part that is to stay on the phone for now, such as pictures while uploads are switched off. The
 * other parts are still sent.
 */
export class StaysHereError extends Error {}

const kinds = new Map<string, PartKind>();

export function registerPart(kind: string, work: PartKind): void {
  kinds.set(kind, work);
}

/**
 * Kind of the parts that a newer version of the app has saved, before an older one was installed over it.
 * They wait for their user, like refused ones.
 */
const UNKNOWN: PartKind = {
  send: () =>
    Promise.reject(new RefusedError('当前版本的应用无法上传这项内容，请更新后重试', 422, { code: 422 })),
};

export const isKnown = ({ kind }: Pick<Part, 'kind'>): boolean => kinds.has(kind);

export const kindOf = ({ kind }: Pick<Part, 'kind'>): PartKind => kinds.get(kind) ?? UNKNOWN;

export const isCreate = (part: Part): boolean => kindOf(part).isRecord === true && !part.isUndone;

/** Tells whether the save creates its record, even if it was refused. */
export const createsRecord = ({ parts }: Save): boolean => parts.some(isCreate);

/**
 * Tells whether this is a refused change of an existing record. Lists then show the backend's values again,
 * while a refused new customer stays in them with everything that belongs to it.
 */
export const isRefusedChange = (save: Save): boolean => save.refused !== undefined && !createsRecord(save);

export const partStaysHere = ({ kind, data }: Part): boolean => kinds.get(kind)?.staysHere?.(data) === true;
