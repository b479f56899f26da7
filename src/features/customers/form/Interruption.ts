import { useEffect } from 'react';

import { inTurn } from '@/core/lib/async';
import { todayKey } from '@/core/lib/dateKeys';
import { formatDateDisplay } from '@/core/lib/dateText';
import { onAppState } from '@/platform/appState';
import { emptyPhotos, pendingImages } from '@/platform/imagePicker';
import type { PickedImage } from '@/platform/imagePicker/types';
import { changedFields, listChange } from '@/records/base/changes';
import { dropInterrupted, keepInterrupted, readInterrupted } from '@/records/customers';
import { keptPictures } from '@/records/files/keptFiles';
import { copyToCache, sayFilledIn } from '@/records/forms/fillingIn';

import { customerFileFrom } from '../pickedFiles';
import type { FormChanges } from './customerFormState';
import {
  entryKey,
  type FormFields,
  LIST_FIELDS,
  type ListEntry,
  omitFields,
  type PickedList,
  TOGETHER,
} from './FormFields';

/** The unsaved part of a form. */
interface Kept<Params> {
  /** The parameters that the form was opened with. */
  params: Params;
  entered: FormChanges;
  suggested: FormChanges;
  /** Baseline values of the fields in `entered` and `suggested`, and of the status. */
  baseline: FormChanges;
  lists: Record<PickedList, { added: ListEntry[]; removed: string[] }>;
  /** The list that the user was picking something for in the camera or gallery. */
  awaited?: PickedList;
  /** The camera writes the photo to one of these files. */
  photoFiles: readonly string[];
  /** False when the visit date is merely the day on which the form was filled in. */
  isDayChosen: boolean;
}

/** Entries are compared by length and last characters, since an address can contain a whole picture. */
const MARK_LENGTH = 64;
const markOf = (entry: ListEntry): string => {
  const key = entryKey(entry);
  return `${key.length} ${key.slice(-MARK_LENGTH)}`;
};

/** Moves the files of the entries. Leaves out entries whose file is missing or can't be stored. */
async function moved(
  entries: readonly ListEntry[],
  move: (address: string) => Promise<string>,
): Promise<ListEntry[]> {
  const all = await Promise.allSettled(
    entries.map(async (entry) =>
      typeof entry === 'string' ? move(entry) : { ...entry, file_uri: await move(entry.file_uri) },
    ),
  );
  return all.flatMap((one) => (one.status === 'fulfilled' ? one.value : []));
}

/** Matches the day and type at the beginning of a visit's line. */
const VISIT_HEAD = /^\[.*?\] /;

/**
 * The form shows the remark or the notes of earlier visits, and a new note is typed into the same field, or in place
 * of them. If they have changed since, the kept note is moved below them, unless the same one has been added.
 */
function belowPresentNotes<Params>(kept: Kept<Params>, { baseline: { content } }: FormFields): Kept<Params> {
  const { baseline, entered } = kept;
  const [earlier = '', typed = ''] = [baseline.content, entered.content];
  const note = typed.replace(earlier, '').trim();
  const added = content.split('\n').filter((line) => !earlier.includes(line));
  const notes = added.map((line) => line.replace(VISIT_HEAD, ''));
  if (earlier === content || note.split('\n').every((line) => !line || notes.includes(line))) return kept;
  return {
    ...kept,
    baseline: { ...baseline, content },
    entered: { ...entered, content: `${content}\n${note}`.trim() },
  };
}

interface KeepingForm<Params> {
  /** Identify the form. The second is the id of the customer, the last one that of a photo record. */
  ids: readonly (string | undefined)[];
  params: Params;
  /** Called with the kept parameters when the form was opened without the photo that it had before. */
  reopen(params: Params): void;
  /**
   * Tells whether the form has a note or photo of a visit, which belongs to the day on which it was entered.
   */
  hasOwnDate(): boolean;
  /** Returns the address to use for a site photo that was kept. */
  restored(file: string): Promise<string>;
  /** Adds site photos as if they had just been taken. */
  add(picked: readonly PickedImage[]): Promise<void>;
}

/**
 * Keeps what was entered while the user is in the camera, a call or another app, since Android may end this
 * one. The next form with the same ids gets it back.
 */
export class Interruption<Params> {
  private ids: readonly string[];
  private params: Params;
  private readonly copies = new Map<string, Promise<string>>();
  /** False until kept entries have been read; they must not be overwritten before. */
  private hasLooked = false;

  constructor(
    private readonly fields: FormFields,
    private readonly form: KeepingForm<Params>,
  ) {
    this.ids = form.ids.map((id) => id ?? '');
    this.params = form.params;
  }

  /** Called with the id of the loaded customer, which shares its entries with its draft. */
  identify(customerId: string): void {
    this.ids = this.ids.map((id, index) => (index === 1 ? customerId : id));
  }

  /** Runs one operation at a time. Never throws. */
  private inTurn(work: () => Promise<void>): Promise<void> {
    return inTurn('interrupted forms', work).catch((error: unknown) =>
      console.warn('[Interruption] not stored or read:', error),
    );
  }

  private readonly copyOf = (address: string): Promise<string> => {
    const copy = this.copies.get(address) ?? keptPictures([address]).then(([file]) => file!);
    this.copies.set(address, copy);
    copy.catch(() => this.copies.delete(address));
    return copy;
  };

  readonly keep = (): Promise<void> =>
    this.inTurn(async () => {
      const { baseline, entered, suggested, hasInput, awaited, isDayChosen } = this.fields;
      if (!this.hasLooked || !(hasInput || awaited)) return;
      const form = this.fields.current();
      const photoFiles = awaited ? await emptyPhotos() : [];
      const lists = {} as Kept<Params>['lists'];
      for (const list of LIST_FIELDS) {
        const { added, removed } = listChange<ListEntry>(form[list], baseline[list], markOf);
        lists[list] = { added: await moved(added, this.copyOf), removed: removed.map(markOf) };
      }
      const { visitDate } = form;
      const texts = omitFields(entered, { ...lists, visitDate });
      const names = Object.keys({ ...texts, ...suggested, status: form.status }) as (keyof FormChanges)[];
      const kept: Kept<Params> = {
        params: this.params,
        entered: { ...texts, visitDate },
        suggested,
        baseline: Object.fromEntries(names.map((name) => [name, baseline[name]])),
        lists,
        awaited,
        photoFiles,
        isDayChosen,
      };
      const files = Object.values(lists).flatMap(({ added }) => added);
      const addresses = files.map((file) => (typeof file === 'string' ? file : file.file_uri));
      await keepInterrupted(this.ids, kept, addresses);
    });

  /** Drops the kept entries after the user has returned to the form or saved it. */
  readonly forget = (): Promise<void> =>
    this.inTurn(async () => {
      if (this.hasLooked) await dropInterrupted(this.ids);
    });

  /**
   * Adds kept entries to a loaded form, except to fields that have changed in storage or in the form since.
   * Returns whether anything was filled in.
   */
  readonly restore = async (): Promise<boolean> => {
    let isFilled = false;
    await this.inTurn(async () => {
      if (this.hasLooked) return;
      const found = await readInterrupted<Kept<Params>>(this.ids);
      this.hasLooked = true;
      if (!found) return;
      const kept = belowPresentNotes(found.content, this.fields);
      const before = this.fields.current();
      if (found.ids.at(-1) !== this.ids.at(-1)) {
        this.ids = found.ids;
        this.params = kept.params;
        this.form.reopen(kept.params);
      }
      const { fields } = this;
      const { followUpDate } = { ...kept.suggested, ...kept.entered };
      const newer = {
        ...changedFields(kept.baseline, fields.baseline, TOGETHER),
        // A follow-up whose day has passed has to be arranged again.
        ...(followUpDate && followUpDate < todayKey() ? { followUpDate, followUpTime: '' } : {}),
        ...fields.entered,
      };
      const { visitDate, ...texts } = kept.entered;
      const entered = omitFields(texts, newer);
      fields.change(entered);
      if (!newer.status) fields.suggest(omitFields(kept.suggested, newer));
      for (const list of LIST_FIELDS) {
        const { added, removed } = kept.lists[list];
        const move = list === 'sitePhotos' ? this.form.restored : copyToCache;
        const back = await moved(added, move);
        const stays = (entry: ListEntry) => !removed.includes(markOf(entry));
        fields.change((form) => ({ [list]: [...(form[list] as ListEntry[]).filter(stays), ...back] }));
      }
      await dropInterrupted(this.ids);
      if (kept.awaited)
        await this.addPending(kept.awaited, kept.photoFiles).catch((error: unknown) =>
          console.warn('[Interruption] picture is gone:', error),
        );
      if (kept.isDayChosen && !('visitDate' in newer)) fields.change({ visitDate });
      else if (this.form.hasOwnDate()) fields.fill({ visitDate });
      const filled = changedFields(fields.current(), before);
      isFilled = Object.keys(filled).length > 0;
      if (!isFilled) return;
      // The entries may be days old, and the visit date is further down, out of sight.
      sayFilledIn(filled.visitDate && `拜访日期：${formatDateDisplay(filled.visitDate)}。`);
    });
    return isFilled;
  };

  /** Adds pictures that were taken after Android had ended the app. */
  private async addPending(list: PickedList, photoFiles: readonly string[]): Promise<void> {
    const picked = await pendingImages(photoFiles);
    if (list === 'sitePhotos') await this.form.add(picked);
    else await this.fields.addPicked(list, Promise.resolve(picked.map((file) => customerFileFrom(file))));
  }
}

/** Tells a form when its user leaves the app, and when that user is back. */
export function useInterruption({ interrupt, resume }: { interrupt: () => void; resume: () => void }): void {
  useEffect(() => onAppState((state) => (state === 'active' ? resume() : interrupt())), [interrupt, resume]);
}
