import { RefusedError } from '@/records/base/requests';

import type { Body, Part, Save } from './saves';

/** Told to the sender of a part. */
export interface Occasion {
  /** The record's id on the backend. Of a new record: the phone's. */
  id: string;
  part: Part;
  /** When the user saved it. */
  time: string;
  /** An earlier attempt may have arrived unheard: its copy is looked for first. */
  mayBeDone: boolean;
  /** To be awaited before every further request: fails when somebody else has signed in. */
  check(): Promise<void>;
}

/** How a change of fields is compared with its record; fields go by their one name. */
export interface Compared {
  /** Fields as the backend tells them back, without those that the app writes by itself. */
  told(fields: Body): Body;
  /** The record as the backend has last told it. */
  known(id: string): object | null;
  /** The record as it is by now; null when the backend does not show it. */
  read(id: string): Promise<object | null>;
  /** A field's name for people; undefined for one that they don't see. */
  titleOf(name: string): string | undefined;
  /** Names of fields that make sense only together. */
  together: readonly (readonly string[])[];
  /** Names of lists: only what was added to them and taken out is sent, so that it undoes nobody's work. */
  lists?: readonly string[];
}

interface PartKind {
  /** Answers the id of what the backend has made. A refusal is a `RefusedError`. */
  send(occasion: Occasion): Promise<string | void>;
  /** Takes back what may have arrived of it. */
  undo?(occasion: Occasion): Promise<void>;
  /** Of a change of fields: what of the record it changes. */
  target?(data: Body): string;
  /**
   * Of such a change, unless it holds the whole: a field's one name, whatever it is called here; null for what alone
   * changes nothing, as who has saved.
   */
  fieldOf?(name: string): string | null;
  /** A change that has waited is compared with its record first. */
  compared?: Compared;
  /** The record itself, without which nothing else of it can be sent. */
  isRecord?: boolean;
  /** Pictures and files go after the texts of all records. */
  isFile?: boolean;
  /** By what the phone knows it is to stay there for now: then it counts as saved, not as waiting. */
  staysHere?(data: Body): boolean;
  /** Makes what it names last as long as the queue, before it is stored. */
  keep?(data: Body): Promise<Body>;
  /** Of the offline edition: does it at once. */
  onPhone?(id: string, part: Part): Promise<void>;
}

/** Thrown by a part that is to stay on the phone for now, as pictures whose upload is switched off: the rest goes on. */
export class StaysHereError extends Error {}

const kinds = new Map<string, PartKind>();

export function registerPart(kind: string, work: PartKind): void {
  kinds.set(kind, work);
}

/** Saved by a newer version of the app, over which an older one was installed. It waits for its user like a refusal. */
const UNKNOWN: PartKind = {
  send: () =>
    Promise.reject(new RefusedError('当前版本的应用无法上传这项内容，请更新后重试', 422, { code: 422 })),
};

export const isKnown = ({ kind }: Pick<Part, 'kind'>): boolean => kinds.has(kind);

export const kindOf = ({ kind }: Pick<Part, 'kind'>): PartKind => kinds.get(kind) ?? UNKNOWN;

export const isCreate = (part: Part): boolean => kindOf(part).isRecord === true && !part.isUndone;

/** Also while it is refused. */
export const makesRecord = ({ parts }: Save): boolean => parts.some(isCreate);

/** Of a customer who exists: lists show the backend's number again. A refused new customer stays there with all his own. */
export const isRefusedChange = (save: Save): boolean => save.refused !== undefined && !makesRecord(save);

export const partStaysHere = ({ kind, data }: Part): boolean => kinds.get(kind)?.staysHere?.(data) === true;
