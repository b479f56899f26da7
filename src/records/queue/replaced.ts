import { kindOf } from './parts';
import { presentId } from './recordIds';
import type { Part, Save } from './saves';

const isReplaced = (save: Save, later: readonly Save[]): boolean => {
  const targetOf = (part: Part) => kindOf(part).target?.(part.data);
  const isIn = (parts: readonly Part[]) => (old: Part) =>
    targetOf(old) !== undefined &&
    parts.some(
      (part) =>
        part.kind === old.kind &&
        targetOf(part) === targetOf(old) &&
        Object.keys(old.data).every((field) => field in part.data),
    );
  const isSame = ({ id, account }: Save) => presentId(id) === presentId(save.id) && account === save.account;
  return later.some((one) => isSame(one) && save.parts.every(isIn(one.parts)));
};

/** A change that was refused gives way to a later one of the same fields: tried again, it would undo that. */
export function withoutReplaced(saves: Save[]): Save[] {
  const isOld = (save: Save, at: number) =>
    save.refused !== undefined && isReplaced(save, saves.slice(at + 1));
  return saves.some(isOld) ? saves.filter((save, at) => !isOld(save, at)) : saves;
}
