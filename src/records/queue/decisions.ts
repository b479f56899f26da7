import { isNeverSent } from './neverSent';
import { createsRecord, isCreate, kindOf } from './parts';
import { presentId } from './recordIds';
import type { Part, Save } from './saves';

/** Deletes, corrects, moves and drops saves. Each function returns the whole queue as it is to be stored. */

export type Test = (save: Save) => boolean;

export const isOfRecord =
  (id: string): Test =>
  (save) =>
    presentId(save.id) === presentId(id);

/** Changes the parts of a save. Returns the same save if none of them change, and nothing if none are left. */
export function withParts(save: Save, work: (part: Part) => Part | Part[]): Save[] {
  const parts = save.parts.flatMap(work);
  if (parts.length === save.parts.length && parts.every((part, at) => part === save.parts[at])) return [save];
  return parts.length > 0 ? [{ ...save, parts }] : [];
}

/** Works like `withParts`, but a changed save gets the key of the part that is now its first. */
const withPartsAndKey = (save: Save, work: (part: Part) => Part | Part[]): Save[] =>
  withParts(save, work).map((left) => (left === save ? save : { ...left, key: left.parts[0]!.key }));

/**
 * Removes saves along with everything that depends on them: a refused customer with its visits, a visit with
 * its pictures.
 */
export function without(saves: readonly Save[], isGoing: Test): Save[] {
  const going = saves.filter(isGoing);
  const keys = new Set<unknown>(going.flatMap(({ parts }) => parts.map(({ key }) => key)));
  const records = new Set(going.filter(createsRecord).map(({ id }) => presentId(id)));
  return saves
    .filter((save) => !isGoing(save) && !records.has(presentId(save.id)))
    .flatMap((save) => withParts(save, (part) => (keys.has(part.after) ? [] : part)));
}

/**
 * Removes a deleted visit with its pictures and corrections. If it may have reached the backend, it stays in
 * the queue, to be deleted there.
 */
export const withUndone = (saves: readonly Save[], partKey: string): Save[] =>
  saves.flatMap((save) => {
    const isRefused = save.refused !== undefined;
    // The status saved with a refused visit isn't shown. Once the visit is deleted, nobody expects it to be
    // sent.
    if (isRefused && save.key === partKey && save.parts.some(({ key }) => key === partKey)) return [];
    return withParts(save, (part) => {
      if (part.after === partKey) return [];
      if (part.key !== partKey) return part;
      return isRefused || isNeverSent(part) ? [] : { ...part, isUndone: true };
    });
  });

/**
 * Removes a deleted new customer with everything that waits for it. If it may have reached the backend, it
 * stays in the queue, to be deleted there.
 */
export function withoutRecord(saves: readonly Save[], creation: Save): Save[] {
  const isUnsent =
    creation.refused !== undefined || creation.parts.some((part) => isCreate(part) && isNeverSent(part));
  return saves.flatMap((save) => {
    if (!isOfRecord(creation.id)(save)) return [save];
    if (isUnsent || save !== creation) return [];
    const parts = save.parts.filter(isCreate).map((part) => ({ ...part, isUndone: true }));
    return [{ ...save, parts, view: undefined }];
  });
}

/** Returns a save for another record with some of the parts of this one. */
function movedSave(save: Save, parts: Part[], toId: string): Save {
  const { key } = parts[0]!;
  // The refusal was for the first part. Pictures that merely depended on a refused visit weren't refused
  // themselves.
  const refused = key === save.parts[0]!.key ? save.refused : undefined;
  return { ...save, key, id: toId, parts, refused, view: undefined };
}

/**
 * Moves the parts that pass the test from one record to another. They are put last, because the other record
 * may have to be created first.
 */
export function withMoved(
  saves: Save[],
  fromId: string,
  toId: string,
  isMoving: (part: Part, save: Save) => boolean,
): Save[] {
  const isFrom = isOfRecord(fromId);
  const moved = saves.filter(isFrom).flatMap((save) => {
    const parts = save.parts.filter((part) => isMoving(part, save));
    return parts.length > 0 ? [movedSave(save, parts, toId)] : [];
  });
  if (moved.length === 0) return saves;
  const left = saves.flatMap((save) =>
    isFrom(save) ? withPartsAndKey(save, (part) => (isMoving(part, save) ? [] : part)) : [save],
  );
  return [...left, ...moved];
}

const targetOf = ({ kind, data }: Part) => kindOf({ kind }).target?.(data);

/** Removes from a change the fields that later ones have changed again. */
function leftOf(old: Part, later: readonly Part[]): Part | Part[] {
  const { target, fieldOf } = kindOf(old);
  const newer = later.filter((part) => part.kind === old.kind && targetOf(part) === targetOf(old));
  if (!target || newer.length === 0) return old;
  if (!fieldOf) return [];
  const named = new Set(newer.flatMap(({ data }) => Object.keys(data)).map(fieldOf));
  const isLeft = (name: string) => fieldOf(name) === null || !named.has(fieldOf(name));
  return withFields(old, isLeft) ?? [];
}

/** Returns a change with only some of its fields, or null if these change nothing. */
export function withFields(part: Part, isLeft: (name: string) => boolean): Part | null {
  const { fieldOf = String } = kindOf(part);
  const names = Object.keys(part.data);
  const left = names.filter(isLeft);
  if (left.length === names.length) return part;
  const data = Object.fromEntries(left.map((name) => [name, part.data[name]]));
  return left.some((name) => fieldOf(name) !== null) ? { ...part, data } : null;
}

/**
 * Removes fields from refused saves that the user has entered again since. Sending them again would undo the
 * later change.
 */
export function withoutReplaced(saves: Save[]): Save[] {
  if (saves.every(({ refused }) => refused === undefined)) return saves;
  const after = saves.flatMap((save, at) => {
    if (save.refused === undefined) return [save];
    const isSame = ({ id, account }: Save) =>
      presentId(id) === presentId(save.id) && account === save.account;
    const later = saves.slice(at + 1).filter(isSame);
    const parts = later.flatMap((one) => one.parts);
    return withPartsAndKey(save, (part) => leftOf(part, parts));
  });
  return after.length === saves.length && after.every((save, at) => save === saves[at]) ? saves : after;
}
