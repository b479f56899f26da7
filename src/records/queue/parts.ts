import type { Body, Part } from './saves';

/** What whoever sends a part is told. */
export interface Occasion {
  /** The record's id on the backend. Of a new record: the phone's. */
  id: string;
  part: Part;
  /** When the user saved it. */
  time: string;
  /** An earlier attempt may have arrived: its copy is looked for first. */
  mayBeDone: boolean;
  /** To be awaited before every further request: fails when somebody else has signed in. */
  check(): Promise<void>;
}

export interface PartKind {
  /** Answers the id of what the backend has made. A refusal is a `RefusedError`. */
  send(occasion: Occasion): Promise<string | void>;
  /** Takes back what may have arrived of it. */
  undo?(occasion: Occasion): Promise<void>;
  /** Of a change of fields: what of the record it changes. */
  target?(data: Body): string;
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

export function kindOf({ kind }: Pick<Part, 'kind'>): PartKind {
  const work = kinds.get(kind);
  if (!work) throw new Error(`nobody sends parts of the kind ${kind}`);
  return work;
}

export const isToStay = ({ kind, data }: Part): boolean => kinds.get(kind)?.staysHere?.(data) === true;

/** Of earlier versions: the record has its id since, and the key of such a part is the one that the phone gave. */
for (const kind of ['draftOf', 'calendarEvent', 'leadFollowups', 'leadAppointments'])
  registerPart(kind, { send: async ({ id }) => id });
