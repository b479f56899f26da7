import { getServerPhotoSaveMode } from '@/core/backend/serverSettings';
import { DAY_MS } from '@/core/lib/dateKeys';
import { makeId } from '@/core/lib/ids';
import { getAppMode } from '@/core/session/connectionMode';
import { isRemoteAddress } from '@/records/base/sitePhotos';
import { timeOf } from '@/records/base/times';
import type { CustomerFile } from '@/records/base/types';
import { isLocalOnlyId, onDraftCompleted, pendingCustomers, placeOrder } from '@/records/customers';
import {
  isFresh,
  isRefusedChange,
  keepIds,
  kindOf,
  type Part,
  type PartFailure,
  presentId,
  registerPart,
  standsForSave,
} from '@/records/queue';

import { addressOf, type ListKind, listOnPhone, nameOf, readFileLists, removeFileListsOf } from './fileLists';
import { keptAddress, keptAddresses } from './keptFiles';
import { deleteNetFile, postNetFile, readNetFiles, readShownNetFiles } from './onBackend';

/**
 * Bills and contracts of a customer: on the phone in the offline edition, on the backend in the network edition, unless
 * its save mode keeps them on the phone too.
 */

/** Names the files that could not be stored; the others were. */
class FilesNotStoredError extends Error {
  constructor(readonly files: readonly CustomerFile[]) {
    super(`以下附件未能保存：${namesOf(files)}`);
    this.name = 'FilesNotStoredError';
  }
}

export const isOnPhoneOnly = async (customerId: string) =>
  isLocalOnlyId(customerId) || (await getAppMode()) === 'offline';

const isLocal = (file: object) => addressOf(file) !== '' && !isRemoteAddress(addressOf(file));

/** Writes files into a list of the phone, with addresses that last. Those whose content is gone are named at the end. */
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
 * A file as another customer gets it. Under the id that it has it may still wait for its own customer: sent there, it would
 * count as sent here.
 */
export function asFileOf(customerId: string, file: CustomerFile): CustomerFile {
  const own = `${customerId} `;
  return { ...file, id: file.id.startsWith(own) ? file.id : own + file.id, customer_id: customerId };
}

/** Replaces the list. In the network edition what of it lies on the phone joins the backend's list. */
async function saveFiles(customerId: string, kind: ListKind, files: readonly CustomerFile[]): Promise<void> {
  if (await isOnPhoneOnly(customerId))
    return keepFiles(files, (kept) => listOnPhone(customerId, kind).write(kept));
  const added = files.filter(isLocal).map((file) => asFileOf(customerId, file));
  await changeCustomerFiles(customerId, kind, { added });
}

/** A change of a list that waits, with those of its files that have not arrived. */
interface WaitingFiles extends FileChange {
  part: Part;
  time: string;
}

/** To be read before the backend is asked: a bill that arrives meanwhile then stands here, in the answer, or in both. */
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

/** A bill whose answer was lost stands on the backend and still waits here: these would show it twice. */
function copiesOf(waiting: readonly WaitingFiles[], files: readonly CustomerFile[]): Set<CustomerFile> {
  const copies = new Set<CustomerFile>();
  for (const { files: added, time, part } of waiting) {
    for (const one of isFresh(part) ? [] : added) {
      const copy = files.findLast(
        (file) =>
          !copies.has(file) &&
          !standsForSave(file.id) &&
          file.file_name === nameOf(one) &&
          timeOf(file.created_at) >= timeOf(time) - DAY_MS,
      );
      if (copy) copies.add(copy);
    }
  }
  return copies;
}

/** The customer's files as their user has left them. */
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

/** The whole list, strictly: a list that could not be read must not be taken for an empty one. */
export async function readCustomerFiles(customerId: string, kind: ListKind): Promise<CustomerFile[]> {
  if (await isOnPhoneOnly(customerId)) return listOnPhone(customerId, kind).readStrict();
  const waiting = await readWaitingFiles(customerId, kind);
  const present = presentId(customerId);
  const answered = await readNetFiles(present, kind);
  // The save mode may keep some on the phone.
  const kept = await listOnPhone(present, kind).readStrict();
  return withWaitingFiles(waiting, [...answered, ...kept]);
}

const emptyWithNote = (error: unknown): CustomerFile[] => {
  console.warn('[localCustomer] 附件列表拉取失败:', error);
  return [];
};

/**
 * For screens: while the backend does not answer, those that it has answered before, and those of the phone. Null when
 * there are none and the backend has not said so.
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
 * Addresses of the photos that the backend holds as files of the customer; none when it does not answer. Offered to
 * features; none calls it.
 */
export async function fetchCustomerSitePhotos(customerId: string): Promise<string[]> {
  if (await isOnPhoneOnly(customerId)) return [];
  const photos = await readNetFiles(presentId(customerId), 'photo').catch(emptyWithNote);
  return photos.map(({ file_uri }) => file_uri);
}

const namesOf = (files: readonly CustomerFile[]): string =>
  files.map((file) => nameOf(file) || '未命名附件').join('、');

/** Files that were added to a list and taken out of it, as they wait for the backend. */
interface FileChange {
  kind: ListKind;
  files: readonly CustomerFile[];
  /** Ids. */
  removed?: readonly string[];
}

export const FILES_PART = 'files';

export interface FileListChange<Item> {
  added?: readonly Item[];
  removed?: readonly Item[];
}

/** To be saved with a customer; null without a change. */
export function filesPart(
  kind: ListKind,
  { added = [], removed = [] }: FileListChange<CustomerFile>,
): Part | null {
  if (added.length + removed.length === 0) return null;
  const data = { kind, files: added, removed: removed.map(({ id }) => id) };
  return { kind: FILES_PART, key: makeId('files', 9), data };
}

/** The message for such a part that could not be done. */
export function filesProblem({ data, reason }: Pick<PartFailure, 'data' | 'reason'>): string {
  const { files } = data as unknown as FileChange;
  // Those of another id have arrived: only taking others out was refused.
  const missing = files.filter(({ id }) => presentId(id) === id);
  return missing.length > 0 ? new FilesNotStoredError(missing).message : reason;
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
        // A form that was saved in part is saved again: its first files stand there already.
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
    // Bills that have arrived would wait for ever behind a list of the phone that cannot be read.
    await (staysHere ? listing : listing.catch(() => undefined));
    for (const file of removed) {
      await check();
      await deleteNetFile(presentId(file));
    }
  },
});

/** Bills that a merge has brought to a draft: its form takes them for stored, and brings only its own. */
onDraftCompleted({
  partsFor: async (draftId) =>
    (await readFileLists((id) => id === draftId)).flatMap(
      ({ kind, files }) => filesPart(kind, { added: files }) ?? [],
    ),
  follow: (draftId) => removeFileListsOf([draftId]),
});

/** Adds files to the list as it is by now, and takes others out of it. Fails with a text to show. */
export async function changeCustomerFiles(
  customerId: string,
  kind: ListKind,
  change: FileListChange<CustomerFile>,
): Promise<{ isWaiting: boolean }> {
  const part = filesPart(kind, change);
  if (part && !(await isOnPhoneOnly(customerId))) return placeOrder({ id: customerId, parts: [part] });
  if (part) await kindOf(part).onPhone!(customerId, part);
  return { isWaiting: false };
}

/** Takes a bill, contract or photo off the backend; tells whether it is gone. Offered to features; none calls it. */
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
