import { getServerPhotoSaveMode } from '@/core/backend/serverSettings';
import { DAY_MS } from '@/core/lib/dateKeys';
import { makeId } from '@/core/lib/ids';
import { getAppMode } from '@/core/session/connectionMode';
import { isRemoteAddress } from '@/records/base/sitePhotos';
import { timeOf } from '@/records/base/times';
import type { CustomerFile } from '@/records/base/types';
import { isLocalOnlyId, onDraftCompleted, pendingCustomers, submitCustomerSave } from '@/records/customers';
import {
  isNeverSent,
  isRefusedChange,
  keepIds,
  kindOf,
  type Part,
  type PartFailure,
  presentId,
  registerPart,
  wasCreatedHere,
} from '@/records/queue';

import { addressOf, type ListKind, listOnPhone, nameOf, readFileLists, removeFileListsOf } from './fileLists';
import { keptAddress, keptAddresses } from './keptFiles';
import { deleteNetFile, postNetFile, readNetFiles, readShownNetFiles } from './onBackend';

/**
 * Bills and contracts of a customer. The offline edition stores them on the phone, the network edition on the
 * backend, unless its save mode keeps them on the phone.
 */

const NOT_STORED = '以下附件未能保存：';

/** Names the files that couldn't be stored. The others were. */
class FilesNotStoredError extends Error {
  constructor(readonly files: readonly CustomerFile[]) {
    super(NOT_STORED + namesOf(files));
    this.name = 'FilesNotStoredError';
  }
}

export const isOnPhoneOnly = async (customerId: string) =>
  isLocalOnlyId(customerId) || (await getAppMode()) === 'offline';

const isLocal = (file: object) => addressOf(file) !== '' && !isRemoteAddress(addressOf(file));

/**
 * Writes files into a list on the phone, with addresses that last. If the content of some files is gone, the
 * others are stored first, and then this fails with their names.
 */
async function keepFiles(
  files: readonly CustomerFile[],
  write: (kept: CustomerFile[]) => Promise<unknown>,
): Promise<void> {
  const kept: CustomerFile[] = [];
  const lost: CustomerFile[] = [];
  for (const file of files) {
    try {
      kept.push({ ...file, file_uri: await keptAddress(addressOf(file)) });
    } catch {
      lost.push(file);
    }
  }
  await write(kept);
  if (lost.length > 0) throw new FilesNotStoredError(lost);
}

/**
 * Prepares a file for another customer, with a different id: the original may still be waiting to be sent for
 * its own customer, and must not count as sent because the copy was.
 */
export function asFileOf(customerId: string, file: CustomerFile): CustomerFile {
  const own = `${customerId} `;
  return { ...file, id: file.id.startsWith(own) ? file.id : own + file.id, customer_id: customerId };
}

/**
 * Replaces a list on the phone. In the network edition, files from the phone are added to the backend's list
 * instead.
 */
async function saveFiles(customerId: string, kind: ListKind, files: readonly CustomerFile[]): Promise<void> {
  if (await isOnPhoneOnly(customerId))
    return keepFiles(files, (kept) => listOnPhone(customerId, kind).write(kept));
  const added = files.filter(isLocal).map((file) => asFileOf(customerId, file));
  await changeCustomerFiles(customerId, kind, { added });
}

/** An unsent change of a list, with the files that haven't arrived yet. */
interface WaitingFiles extends FileChange {
  part: Part;
  time: string;
}

/**
 * Reads the unsent changes. Call this before asking the backend: a bill that arrives in the meantime is then
 * found here, in the answer, or in both.
 */
async function readWaitingFiles(customerId: string, kind: ListKind): Promise<WaitingFiles[]> {
  const saves = await pendingCustomers.listStrict(
    (save) => presentId(save.id) === presentId(customerId) && !isRefusedChange(save),
  );
  return saves.flatMap(({ parts, time }) =>
    parts
      .filter((part) => part.kind === FILES_PART && part.data.kind === kind)
      .map((part) => {
        const change = part.data as unknown as FileChange;
        return { ...change, files: change.files.filter(({ id }) => presentId(id) === id), part, time };
      }),
  );
}

/**
 * Finds files that have reached the backend, but are still waiting here because the answer was lost. They would
 * otherwise be shown twice.
 */
function copiesOf(waiting: readonly WaitingFiles[], files: readonly CustomerFile[]): Set<CustomerFile> {
  const copies = new Set<CustomerFile>();
  for (const { files: added, time, part } of waiting) {
    for (const one of isNeverSent(part) ? [] : added) {
      const copy = files.findLast(
        (file) =>
          !copies.has(file) &&
          !wasCreatedHere(file.id) &&
          file.file_name === nameOf(one) &&
          timeOf(file.created_at) >= timeOf(time) - DAY_MS,
      );
      if (copy) copies.add(copy);
    }
  }
  return copies;
}

/** Applies the unsent changes to a customer's files. */
function withWaitingFiles(waiting: readonly WaitingFiles[], files: readonly CustomerFile[]): CustomerFile[] {
  const copies = copiesOf(waiting, files);
  const isThere = ({ id }: CustomerFile) => files.some((file) => file.id === presentId(id));
  return waiting.reduce<CustomerFile[]>(
    (present, { files: added, removed = [] }) => {
      const gone = new Set(removed.flatMap((id) => [id, presentId(id)]));
      const rest = present.filter(({ id }) => !gone.has(id));
      return [...rest, ...added.filter((file) => !isThere(file))];
    },
    files.filter((file) => !copies.has(file)),
  );
}

/** Reads a whole list. Fails if that isn't possible, because it must not be mistaken for an empty one. */
export async function readCustomerFiles(customerId: string, kind: ListKind): Promise<CustomerFile[]> {
  if (await isOnPhoneOnly(customerId)) return listOnPhone(customerId, kind).readStrict();
  const waiting = await readWaitingFiles(customerId, kind);
  const present = presentId(customerId);
  const answered = await readNetFiles(present, kind);
  // Depending on the save mode, some may be on the phone.
  const kept = await listOnPhone(present, kind).readStrict();
  return withWaitingFiles(waiting, [...answered, ...kept]);
}

const emptyWithNote = (error: unknown): CustomerFile[] => {
  console.warn('[localCustomer] 附件列表拉取失败:', error);
  return [];
};

/**
 * Reads a list for a screen. While the backend doesn't answer, this returns the cached files and those on the
 * phone, or null if there are none.
 */
export async function readShownFiles(customerId: string, kind: ListKind): Promise<CustomerFile[] | null> {
  if (await isOnPhoneOnly(customerId)) return listOnPhone(customerId, kind).readStrict();
  const waiting = await readWaitingFiles(customerId, kind).catch((error: unknown) => {
    emptyWithNote(error);
    return [];
  });
  const present = presentId(customerId);
  const { files, isAnswered } = await readShownNetFiles(present, kind);
  const kept = await listOnPhone(present, kind).readStrict().catch(emptyWithNote);
  const shown = withWaitingFiles(waiting, [...files, ...kept]);
  return isAnswered || shown.length > 0 ? shown : null;
}

/** Offered to features; none calls these two. */
export const saveCustomerBills = (customerId: string, files: readonly CustomerFile[]): Promise<void> =>
  saveFiles(customerId, 'bill', files);
export const saveCustomerContracts = (customerId: string, files: readonly CustomerFile[]): Promise<void> =>
  saveFiles(customerId, 'contract', files);
export const getCustomerBills = async (customerId: string): Promise<CustomerFile[]> =>
  (await readShownFiles(customerId, 'bill')) ?? [];
/** Offered to features; none calls it. */
export const getCustomerContracts = async (customerId: string): Promise<CustomerFile[]> =>
  (await readShownFiles(customerId, 'contract')) ?? [];

/**
 * Returns the addresses of the photos that the backend has as files of the customer; none when it doesn't
 * answer. Offered to features; none calls it.
 */
export async function fetchCustomerSitePhotos(customerId: string): Promise<string[]> {
  if (await isOnPhoneOnly(customerId)) return [];
  const photos = await readNetFiles(presentId(customerId), 'photo').catch(emptyWithNote);
  return photos.map(({ file_uri }) => file_uri);
}

const namesOf = (files: readonly CustomerFile[]): string =>
  files.map((file) => nameOf(file) || '未命名附件').join('、');

/** Files that were added to a list and removed from it, as stored in an unsent part. */
interface FileChange {
  kind: ListKind;
  files: readonly CustomerFile[];
  /** Ids of the removed files. */
  removed?: readonly string[];
}

export const FILES_PART = 'files';

export interface FileListChange<Item> {
  added?: readonly Item[];
  removed?: readonly Item[];
}

/** Creates the part to save along with a customer; null if nothing has changed. */
export function filesPart(
  kind: ListKind,
  { added = [], removed = [] }: FileListChange<CustomerFile>,
): Part | null {
  if (added.length + removed.length === 0) return null;
  const data = { kind, files: added, removed: removed.map(({ id }) => id) };
  return { kind: FILES_PART, key: makeId('files', 9), data };
}

/** Returns the message for a part that couldn't be completed. */
export function filesProblem({ data, reason }: Pick<PartFailure, 'data' | 'reason'>): string {
  const { files } = data as unknown as FileChange;
  // Files that have another id by now have arrived. Then only the removal of others was refused.
  const missing = files.filter(({ id }) => presentId(id) === id);
  // In the offline edition the reason already names the files.
  if (missing.length === 0 || reason.startsWith(NOT_STORED)) return reason;
  return `${NOT_STORED}${namesOf(missing)}\n${reason}`;
}

registerPart(FILES_PART, {
  isFile: true,
  async keep(data) {
    const files = data.files as CustomerFile[];
    const addresses = await keptAddresses(files.map(addressOf));
    return { ...data, files: files.map((file, index) => ({ ...file, file_uri: addresses[index]! })) };
  },
  async onPhone(customerId, { data }) {
    const { kind, files, removed = [] } = data as unknown as FileChange;
    await keepFiles(files, (kept) =>
      listOnPhone(customerId, kind).change((before) => {
        const present = before.filter(({ id }) => !removed.includes(id));
        // If a form is saved again after a partial failure, its first files are already in the list.
        const added = kept.filter(({ id }) => !present.some((file) => file.id === id));
        return [...present, ...added.map((file) => ({ ...file, customer_id: customerId }))];
      }),
    );
  },
  async send({ id, part, mayBeDone, check }) {
    const { kind, files, removed = [] } = part.data as unknown as FileChange;
    const staysHere = (await getServerPhotoSaveMode()) === 'local';
    for (const file of staysHere ? [] : files) {
      if (presentId(file.id) !== file.id || !isLocal(file)) continue;
      await check();
      const stored = await postNetFile(id, kind, file, mayBeDone);
      await keepIds([[file.id, stored.id]]);
    }
    // A contract that was kept here while the save mode was "local" leaves this list once the backend has it.
    const known = new Set([...removed, ...files.map((file) => file.id)]);
    const listing = listOnPhone(id, kind).change((kept) => {
      const others = kept.filter((file) => !known.has(file.id));
      if (staysHere) return [...others, ...files];
      return others.length < kept.length ? others : kept;
    });
    // If the phone's list can't be read, bills that have arrived must not stay in the queue because of that.
    await (staysHere ? listing : listing.catch(() => undefined));
    for (const file of removed) {
      await check();
      await deleteNetFile(presentId(file));
    }
  },
});

/** Bills that a merge has added to a draft. The draft's form considers them stored, and only saves its own. */
onDraftCompleted({
  partsFor: async (draftId) =>
    (await readFileLists((id) => id === draftId)).flatMap(
      ({ kind, files }) => filesPart(kind, { added: files }) ?? [],
    ),
  follow: (draftId) => removeFileListsOf([draftId]),
});

/** Adds files to the present list and removes others. Fails with a message for the user. */
export async function changeCustomerFiles(
  customerId: string,
  kind: ListKind,
  change: FileListChange<CustomerFile>,
): Promise<{ isWaiting: boolean }> {
  const part = filesPart(kind, change);
  if (part && !(await isOnPhoneOnly(customerId)))
    return submitCustomerSave({ id: customerId, parts: [part] });
  if (part) await kindOf(part).onPhone!(customerId, part);
  return { isWaiting: false };
}

/**
 * Deletes a bill, contract or photo on the backend; tells whether it is gone. Offered to features; none calls
 * it.
 */
export async function deleteCustomerFile(fileId: string): Promise<boolean> {
  if ((await getAppMode()) === 'offline') return false;
  try {
    await deleteNetFile(fileId);
    return true;
  } catch (error) {
    console.warn('[localCustomer] 附件删除失败:', error);
    return false;
  }
}
