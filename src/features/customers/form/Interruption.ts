import { useEffect } from 'react';

import { inTurn } from '@/core/lib/async';
import { formatDateDisplay } from '@/core/lib/dateText';
import { makeId } from '@/core/lib/ids';
import { onAppState } from '@/platform/appState';
import { cacheFolder, copyFile } from '@/platform/fileSystem';
import { emptyPhotos, pendingImages } from '@/platform/imagePicker';
import type { PickedImage } from '@/platform/imagePicker/types';
import { changedFields, listChange } from '@/records/base/changes';
import { dropInterrupted, keepInterrupted, readInterrupted } from '@/records/customers';
import { keptPictures } from '@/records/files/keptFiles';
import { showToast } from '@/ui/feedback/toast';

import { customerFileFrom } from '../pickedFiles';
import type { FormChanges } from './customerFormState';
import {
  besides,
  entryKey,
  type FormFields,
  type ListEntry,
  LISTS,
  type PickedList,
  TOGETHER,
} from './FormFields';

/** What stands in the form beside what is stored. */
interface Kept<Params> {
  /** With which the form was opened. */
  params: Params;
  entered: FormChanges;
  suggested: FormChanges;
  /** The fields of both and the status, as they were filled in. */
  untouched: FormChanges;
  lists: Record<PickedList, { added: ListEntry[]; removed: string[] }>;
  /** The camera or the gallery was open for this list. */
  awaited?: PickedList;
  /** The camera writes into one of these files. */
  photoFiles: readonly string[];
  /** False for a day that is only the one on which the form was filled in. */
  isDayChosen?: boolean;
}

/** An address may hold a whole picture: its length and end are enough. */
const MARK_LENGTH = 64;
const markOf = (entry: ListEntry): string => {
  const key = entryKey(entry);
  return `${key.length} ${key.slice(-MARK_LENGTH)}`;
};

/** Those whose file is gone, or finds no room, are left out. */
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

/** Back among picked files: among the kept ones it would be deleted, as no record names it yet. */
export async function backInCache(file: string): Promise<string> {
  if (!file.startsWith('file:')) return file;
  const copy = `${cacheFolder}${makeId('file')}${/\.\w+$/.exec(file)?.[0] ?? ''}`;
  await copyFile(file, copy);
  return copy;
}

interface KeepingForm<Params> {
  /** The last of them is that of a photo. */
  ids: readonly (string | undefined)[];
  params: Params;
  /** It was opened without the photo that the kept one had. */
  reopen(params: Params): void;
  /** Whether it makes a visit, which is of the day on which that was entered. */
  isNew(): boolean;
  /** Answers the address that it wants for a site photo that was kept. */
  restored(file: string): Promise<string>;
  /** Adds site photos as if they had just been taken. */
  add(picked: readonly PickedImage[]): Promise<void>;
}

/**
 * Android may end the app while its user is in the camera or takes a call. What was entered is kept while the user is
 * away; the form that is opened next with the same ids has it again.
 */
export class Interruption<Params> {
  private ids: readonly string[];
  private params: Params;
  private readonly copies = new Map<string, Promise<string>>();
  /** Until then what is kept is from before the app's end, and stays as it is. */
  private hasLooked = false;

  constructor(
    private readonly fields: FormFields,
    private readonly form: KeepingForm<Params>,
  ) {
    this.ids = form.ids.map((id) => id ?? '');
    this.params = form.params;
  }

  /** One after the other; never fails. */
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
      const { untouched, entered, suggested, isBegun, awaited, isDayChosen } = this.fields;
      if (!this.hasLooked || !(isBegun || awaited)) return;
      const form = this.fields.current();
      const photoFiles = awaited ? await emptyPhotos() : [];
      const lists = {} as Kept<Params>['lists'];
      for (const list of LISTS) {
        const { added, removed } = listChange<ListEntry>(form[list], untouched[list], markOf);
        lists[list] = { added: await moved(added, this.copyOf), removed: removed.map(markOf) };
      }
      const { visitDate } = form;
      const texts = besides(entered, { ...lists, visitDate });
      const names = Object.keys({ ...texts, ...suggested, status: form.status }) as (keyof FormChanges)[];
      const kept: Kept<Params> = {
        params: this.params,
        entered: { ...texts, visitDate },
        suggested,
        untouched: Object.fromEntries(names.map((name) => [name, untouched[name]])),
        lists,
        awaited,
        photoFiles,
        isDayChosen,
      };
      const files = Object.values(lists).flatMap(({ added }) => added);
      const addresses = files.map((file) => (typeof file === 'string' ? file : file.file_uri));
      await keepInterrupted(this.ids, kept, addresses);
    });

  /** The user is back in the living form, or has saved it. */
  readonly forget = (): Promise<void> =>
    this.inTurn(async () => {
      if (this.hasLooked) await dropInterrupted(this.ids);
    });

  /**
   * For a form that is filled with what is stored. What was changed there since, or entered here, stays. Answers whether
   * something was filled in.
   */
  readonly restore = async (): Promise<boolean> => {
    let isFilled = false;
    await this.inTurn(async () => {
      if (this.hasLooked) return;
      const found = await readInterrupted<Kept<Params>>(this.ids);
      this.hasLooked = true;
      if (!found) return;
      const kept = found.content;
      const before = this.fields.current();
      if (found.ids.at(-1) !== this.ids.at(-1)) {
        this.ids = found.ids;
        this.params = kept.params;
        this.form.reopen(kept.params);
      }
      const { fields } = this;
      const newer = { ...changedFields(kept.untouched, fields.untouched, TOGETHER), ...fields.entered };
      const { visitDate, ...texts } = kept.entered;
      const entered = besides(texts, newer);
      fields.change(entered);
      if (!newer.status) fields.suggest(besides(kept.suggested, newer));
      for (const list of LISTS) {
        const { added, removed } = kept.lists[list];
        const move = list === 'sitePhotos' ? this.form.restored : backInCache;
        const back = await moved(added, move);
        const isStanding = (entry: ListEntry) => !removed.includes(markOf(entry));
        fields.change((form) => ({ [list]: [...(form[list] as ListEntry[]).filter(isStanding), ...back] }));
      }
      await dropInterrupted(this.ids);
      if (kept.awaited)
        await this.addPending(kept.awaited, kept.photoFiles).catch((error: unknown) =>
          console.warn('[Interruption] picture is gone:', error),
        );
      // A note or a photo belongs to its day; a customer with a name alone can be finished on any.
      const { content, sitePhotos } = changedFields(fields.current(), before);
      const isOfThatDay = this.form.isNew() && Boolean(content?.trim() || sitePhotos?.length);
      const { isDayChosen = !this.form.isNew() } = kept;
      if (visitDate && isDayChosen && !('visitDate' in newer)) fields.change({ visitDate });
      else if (visitDate && isOfThatDay) fields.fill({ visitDate });
      const filled = changedFields(fields.current(), before);
      isFilled = Object.keys(filled).length > 0;
      if (!isFilled) return;
      // The entries may be days old, and the day of the visit stands out of sight.
      const day = filled.visitDate ? `拜访日期：${formatDateDisplay(filled.visitDate)}。` : '';
      const text = `${day}不需要时，返回并放弃修改即可`;
      showToast({ kind: 'info', title: '已填入上次未保存的内容', text });
    });
    return isFilled;
  };

  /** What was taken while the app was gone. */
  private async addPending(list: PickedList, photoFiles: readonly string[]): Promise<void> {
    const picked = await pendingImages(photoFiles);
    if (list === 'sitePhotos') await this.form.add(picked);
    else await this.fields.arrival(list, Promise.resolve(picked.map((file) => customerFileFrom(file))));
  }
}

/** Tells a form when its user leaves the app, and when that user is back. */
export function useInterruption({ interrupt, resume }: { interrupt: () => void; resume: () => void }): void {
  useEffect(() => onAppState((state) => (state === 'active' ? resume() : interrupt())), [interrupt, resume]);
}
