import { useEffect, useEffectEvent, useRef } from 'react';

import { inTurn } from '@/core/lib/async';
import { useSignInTakeover } from '@/core/navigation/safeRouter';
import { currentAppState, onAppState } from '@/platform/appState';
import { emptyPhotos, pendingImages } from '@/platform/imagePicker';
import { changedFields, type FilledForm } from '@/records/base/changes';
import { KEPT_FILES_FOLDER, keptAddress } from '@/records/base/pictureFiles';
import { dropInterrupted, keepInterrupted, readInterrupted } from '@/records/customers';

import { copyToCache, sayFilledIn } from './fillingIn';

/** The part of a form that keeps its input. */
export interface KeptInput<Form extends object> {
  current(): FilledForm<Form>;
  edit(changes: Partial<Form>): void;
  /** Names of fields that make sense only together. */
  together?: readonly (readonly (keyof Form)[])[];
  /** For forms with a camera: whether it is open. */
  awaitsPhoto?(): boolean;
  /** Adds the photo that was taken after Android had ended the app. */
  addPhoto?(uri: string): void;
}

const FILES = /file:[^"\\]+/g;

/** Copies the files named in a text, and returns the text with the names of the copies. */
async function withCopies(text: string, copy: (file: string) => Promise<string>): Promise<string> {
  const copies = new Map<string, string>();
  for (const file of new Set(text.match(FILES))) copies.set(file, await copy(file).catch(() => file));
  return text.replace(FILES, (file) => copies.get(file)!);
}

/** Returns false if there was nothing to keep. */
async function keep<Form extends object>(ids: string[], input: KeptInput<Form>): Promise<boolean> {
  const { form, baseline } = input.current();
  // The camera writes the photo to one of these files.
  const photoFiles = input.awaitsPhoto?.() ? await emptyPhotos() : [];
  if (photoFiles.length === 0 && Object.keys(changedFields(form, baseline)).length === 0) return false;
  const text = await withCopies(JSON.stringify({ form, baseline }), keptAddress);
  await keepInterrupted(ids, { text, photoFiles }, text.match(FILES) ?? []);
  return true;
}

/** Fills in what was kept, except in fields that have changed in storage or in the form since. */
async function restore<Form extends object>(ids: string[], input: KeptInput<Form>): Promise<void> {
  const found = await readInterrupted<{ text: string; photoFiles: string[] }>(ids);
  if (!found) return;
  const { text, photoFiles } = found.content;
  const copyBack = async (file: string) => (file.startsWith(KEPT_FILES_FOLDER) ? copyToCache(file) : file);
  const kept = JSON.parse(await withCopies(text, copyBack)) as FilledForm<Form>;
  // The camera may not have finished the photo. The other input is filled in without it.
  const [photo] = await pendingImages(photoFiles).catch(() => []);
  const { form, baseline } = input.current();
  // What has changed since the input was kept: first in storage, then in the form that is open now.
  const changedSince = {
    // A field that the form hadn't loaded yet is missing in the kept baseline, and counts as unchanged.
    ...changedFields(baseline, { ...baseline, ...kept.baseline }, input.together),
    ...changedFields(form, baseline, input.together),
  };
  const entered = Object.entries(changedFields(kept.form, kept.baseline)).filter(
    ([name]) => !(name in changedSince),
  );
  input.edit(Object.fromEntries(entered) as Partial<Form>);
  if (photo) input.addPhoto?.(photo.uri);
  if (photo || entered.length > 0) sayFilledIn();
}

/**
 * Keeps what was entered in a form while the user is in a call, the camera or another app, since Android may
 * end this one, and when the end of the session closes the form. The next form with the same ids gets it back.
 * `isReady` is false while the form is being loaded or saved. A form that can't be saved without a connection
 * passes `isSaving` instead, so that its input is also kept during a save. The forms of customers and visits use
 * `Interruption`.
 */
export function useKeptInput<Form extends object>(
  formIds: readonly string[],
  input: KeptInput<Form>,
  isReady: boolean,
  isSaving = false,
): void {
  const hasLooked = useRef(false);
  const isKept = useRef(false);
  // The last id is that of a photo, which these forms don't have.
  const ids = [...formIds, ''];
  const update = useEffectEvent(async () => {
    if (!hasLooked.current) await restore(ids, input);
    hasLooked.current = true;
    const isActive = currentAppState() === 'active';
    const wasKept = isKept.current;
    isKept.current = !isActive && (await keep(ids, input));
    // It may also have been saved in the background.
    if (isActive || (wasKept && !isKept.current)) await dropInterrupted(ids);
  });
  useSignInTakeover(() => {
    if (isReady && hasLooked.current) run(async () => void (await keep(ids, input)));
  });
  useEffect(() => {
    // A form that was saved in the background may be closed by now.
    if (!isReady && !isKept.current) return;
    run(update);
    return onAppState(() => run(update));
  }, [isReady, isSaving]);
}

const run = (work: () => Promise<void>): void =>
  void inTurn('interrupted forms', work).catch((error: unknown) =>
    console.warn('[keptInput] not stored or read:', error),
  );
