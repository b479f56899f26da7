import { askBackend, getApiBase } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { getServerPhotoSaveMode, getServerUploadSwitches } from '@/core/backend/serverSettings';
import { inTurn } from '@/core/lib/async';
import { fileInfo } from '@/platform/fileSystem';
import { type Fields, firstFilled, trimmedText } from '@/records/base/fields';
import { isRemoteAddress, readSitePhotos, writeSitePhotos } from '@/records/base/sitePhotos';
import type { CustomerFile } from '@/records/base/types';
import {
  getNetCustomer,
  isLocalOnlyId,
  isOffline,
  isPendingId,
  pendingCustomers,
  SITE_PHOTOS_STEP,
  updateNetCustomer,
} from '@/records/customers';
import { inRecordTurn, presentId, registerStepRunner } from '@/records/queue';

import { type ListKind, listOnPhone } from './fileLists';
import { bearer, postFile } from './filePosts';
import { compressImageResult } from './imageCompression';
import { keptAddress, withFile } from './keptFiles';

/**
 * Bills, contracts and site photos of a customer: on the phone in the offline edition, on the backend in the network
 * edition, unless its save mode keeps bills and contracts on the phone too.
 */

type Kind = ListKind | 'photo';

const FILES = '/api/v1/customer-files';

interface NetFile {
  id: string;
  customerId: string;
  fileName: string;
  fileUrl: string;
  fileType: string;
  fileSize: number;
  createdAt: string;
}

/** Names the files that could not be stored; the others were. */
export class FilesNotStoredError extends Error {
  constructor(readonly files: readonly CustomerFile[]) {
    super(`以下附件未能保存：${namesOf(files)}`);
    this.name = 'FilesNotStoredError';
  }
}

const absolute = (url: string) => (/^https?:/i.test(url) ? url : `${getApiBase()}${url}`);

function typeByName(name: string): string {
  if (/\.pdf$/i.test(name)) return 'application/pdf';
  return /\.png$/i.test(name) ? 'image/png' : 'image/jpeg';
}

/** Older lists have the camel-case names. */
const textOf = (file: object, ...names: string[]) => trimmedText(firstFilled(file as Fields, ...names));
const addressOf = (file: object) => textOf(file, 'file_uri', 'fileUri');
const nameOf = (file: object) => textOf(file, 'file_name', 'fileName');

/** Fails when the backend did not store it. `lookFirst`: an earlier attempt may have stored it unheard. */
async function uploadCustomerFileToServer(
  customerId: string,
  kind: Kind,
  file: Partial<CustomerFile>,
  lookFirst = false,
): Promise<NetFile> {
  const name = nameOf(file) || `file_${Date.now()}`;
  const type = textOf(file, 'file_type', 'fileType') || typeByName(name);
  return withFile(addressOf(file), async (address) => {
    // The screens call every picture "image", which names no type to the compression.
    const { uri, changed, mime } = await compressImageResult(address, type === 'image' ? undefined : type);
    if (lookFirst) {
      const { size } = await fileInfo(uri);
      const there = (await fetchFiles(customerId, kind)).find(
        (one) => one.fileName === name && one.fileSize === size,
      );
      if (there) return there;
    }
    const answer = await postFile(FILES, {
      uri,
      field: 'files',
      fileName: name,
      type: changed ? mime : type,
      fields: { customerId, kind },
    });
    const { data, msg } = await readEnvelope<NetFile[]>(answer);
    const stored = Array.isArray(data) ? data[0] : undefined;
    if (!answer.ok || !stored) throw new Error(msg || `HTTP ${answer.status}`);
    return stored;
  });
}

async function fetchFiles(customerId: string, kind: Kind): Promise<NetFile[]> {
  const path = `${FILES}?customerId=${encodeURIComponent(customerId)}&kind=${kind}`;
  const answer = await askBackend(path, { headers: await bearer() });
  const { data, msg } = await readEnvelope<NetFile[]>(answer);
  if (!answer.ok) throw new Error(msg || `HTTP ${answer.status}`);
  return Array.isArray(data) ? data : [];
}

const fileFrom = (file: NetFile): CustomerFile => ({
  id: file.id,
  customer_id: file.customerId,
  file_name: file.fileName,
  file_uri: absolute(file.fileUrl),
  file_type: file.fileType,
  file_size: file.fileSize,
  created_at: file.createdAt,
});

const isOnPhoneOnly = async (customerId: string) => isLocalOnlyId(customerId) || (await isOffline());

const isLocal = (file: object) => addressOf(file) !== '' && !isRemoteAddress(addressOf(file));

/** Writes a list of the phone with addresses that last. A file whose content is gone is named at the end. */
async function keepFiles(
  files: readonly CustomerFile[],
  write: (kept: CustomerFile[]) => Promise<void>,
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

/** Files whose upload this process has seen end, or fail with an open outcome. */
const sent = new Set<string>();
const unsure = new Set<string>();
const markOf = (customerId: string, file: CustomerFile) => `${customerId} ${file.id} ${addressOf(file)}`;

async function saveOnBackend(
  customerId: string,
  kind: ListKind,
  files: readonly CustomerFile[],
  lookFirst = false,
): Promise<void> {
  const local = files.filter(isLocal);
  const entry = listOnPhone(customerId, kind);
  if ((await getServerPhotoSaveMode()) === 'local') return keepFiles(local, (kept) => entry.write(kept));
  const failed: CustomerFile[] = [];
  for (const file of local) {
    const mark = markOf(customerId, file);
    if (sent.has(mark)) continue;
    try {
      await uploadCustomerFileToServer(customerId, kind, file, lookFirst || unsure.has(mark));
      sent.add(mark);
    } catch (error) {
      console.warn('[localCustomer] 附件上传失败:', error);
      unsure.add(mark);
      failed.push(file);
    }
  }
  // Kept on the phone under the other save mode: it is on the backend now, or the user has removed it.
  await entry.change((kept) => {
    const rest = kept.filter((file) => failed.some(({ id }) => id === file.id));
    return rest.length < kept.length ? rest : kept;
  });
  if (failed.length > 0) throw new FilesNotStoredError(failed);
}

/** Waits with a customer that is still to be made. */
const LIST_STEP = 'files';
const stepOf = (customerId: string, kind: ListKind) => ({ kind: LIST_STEP, key: `${customerId} ${kind}` });

registerStepRunner(LIST_STEP, async (customerId, data, { mayBeDone }) => {
  const { kind, files } = data as { kind: ListKind; files: CustomerFile[] };
  try {
    await saveOnBackend(customerId, kind, files, mayBeDone);
  } catch (error) {
    if (error instanceof FilesNotStoredError) return { kind, files: error.files };
    throw error;
  }
});

/** Replaces the list. What can be stored is; then the call fails when something could not. */
async function saveFiles(customerId: string, kind: ListKind, files: readonly CustomerFile[]): Promise<void> {
  if (await isOnPhoneOnly(customerId)) {
    return keepFiles(files, (kept) => listOnPhone(customerId, kind).write(kept));
  }
  const present = presentId(customerId);
  if (!isPendingId(present)) return inRecordTurn(present, () => saveOnBackend(present, kind, files));

  let waits = false;
  await keepFiles(files, async (kept) => {
    waits = await pendingCustomers.addStep(present, {
      ...stepOf(present, kind),
      data: { kind, files: kept },
    });
  });
  if (waits) return;
  if (presentId(customerId) === present) throw new Error('未找到该客户数据');
  return saveFiles(customerId, kind, files);
}

const fetchCustomerFilesFromServer = async (customerId: string, kind: Kind): Promise<CustomerFile[]> =>
  isPendingId(customerId) ? [] : (await fetchFiles(customerId, kind)).map(fileFrom);

/** Those of a customer whose files are not all sent. */
async function filesInQueue(customerId: string, kind: ListKind): Promise<CustomerFile[]> {
  const ops = await pendingCustomers.listStrict(({ id }) => id === customerId);
  return ops
    .flatMap(({ steps = [] }) => steps)
    .filter((step) => step.kind === LIST_STEP && step.data.kind === kind)
    .flatMap(({ data }) => data.files as CustomerFile[]);
}

async function readFiles(
  customerId: string,
  kind: ListKind,
  whenUnread: (error: unknown) => CustomerFile[],
): Promise<CustomerFile[]> {
  if (await isOnPhoneOnly(customerId)) return listOnPhone(customerId, kind).readStrict();
  const present = presentId(customerId);
  return [
    ...(await fetchCustomerFilesFromServer(present, kind).catch(whenUnread)),
    // The save mode may keep some on the phone.
    ...(await listOnPhone(present, kind).readStrict().catch(whenUnread)),
    ...(await filesInQueue(present, kind).catch(whenUnread)),
  ];
}

/** The whole list, strictly: a list that could not be read must not be taken for an empty one. */
export const readCustomerFiles = (customerId: string, kind: ListKind): Promise<CustomerFile[]> =>
  readFiles(customerId, kind, (error) => {
    throw error;
  });

const emptyWithNote = (error: unknown): CustomerFile[] => {
  console.warn('[localCustomer] 附件列表拉取失败:', error);
  return [];
};

/** For display: in the network edition what cannot be read is left out. */
const getFiles = (customerId: string, kind: ListKind): Promise<CustomerFile[]> =>
  readFiles(customerId, kind, emptyWithNote);

export const saveCustomerBills = (customerId: string, files: readonly CustomerFile[]): Promise<void> =>
  saveFiles(customerId, 'bill', files);
export const saveCustomerContracts = (customerId: string, files: readonly CustomerFile[]): Promise<void> =>
  saveFiles(customerId, 'contract', files);
export const getCustomerBills = (customerId: string): Promise<CustomerFile[]> => getFiles(customerId, 'bill');
export const getCustomerContracts = (customerId: string): Promise<CustomerFile[]> =>
  getFiles(customerId, 'contract');

/** Addresses of the photos that the backend holds as files of the customer; none when it does not answer. */
export async function fetchCustomerSitePhotos(customerId: string): Promise<string[]> {
  if (await isOnPhoneOnly(customerId)) return [];
  const photos = await fetchCustomerFilesFromServer(presentId(customerId), 'photo').catch(emptyWithNote);
  return photos.map(({ file_uri }) => file_uri);
}

const namesOf = (files: readonly CustomerFile[]): string =>
  files.map((file) => nameOf(file) || '未命名附件').join('、');

/** Answers those that are still there. */
async function takeOffBackend(files: readonly CustomerFile[]): Promise<CustomerFile[]> {
  const left: CustomerFile[] = [];
  for (const file of files) if (!isLocal(file) && !(await deleteCustomerFile(file.id))) left.push(file);
  return left;
}

/**
 * Adds files to the list as it is by now, and takes others out of it. What can be done is; then the call fails with a
 * text to show when something could not.
 */
export const changeCustomerFiles = (
  customerId: string,
  kind: ListKind,
  change: { added?: readonly CustomerFile[]; removed?: readonly CustomerFile[] },
): Promise<void> => inTurn(`${kind}s of ${customerId}`, () => changeFiles(customerId, kind, change));

async function changeFiles(
  customerId: string,
  kind: ListKind,
  { added = [], removed = [] }: Parameters<typeof changeCustomerFiles>[2],
): Promise<void> {
  const present = await readCustomerFiles(customerId, kind).catch((error: unknown) => {
    throw added.length > 0 ? new FilesNotStoredError(added) : error;
  });
  const failures: string[] = [];
  const rest = present.filter(({ id }) => !removed.some((file) => file.id === id));
  // Whoever tries again after a failure may give what is there already.
  const own = added
    .filter(({ id }) => !present.some((file) => file.id === id))
    .map((file) => ({ ...file, customer_id: customerId }));
  await saveFiles(customerId, kind, [...rest, ...own]).catch((error: Error) => failures.push(error.message));
  const left = (await isOnPhoneOnly(customerId)) ? [] : await takeOffBackend(removed);
  if (left.length > 0) failures.push(`以下附件未能删除：${namesOf(left)}`);
  if (failures.length > 0) throw new Error(failures.join('\n'));
}

/** Takes a bill, contract or photo off the backend; tells whether it is gone. */
export async function deleteCustomerFile(fileId: string): Promise<boolean> {
  if (await isOffline()) return false;
  try {
    const path = `${FILES}/${encodeURIComponent(fileId)}`;
    const answer = await askBackend(path, { method: 'DELETE', headers: await bearer() });
    if (answer.ok || answer.status === 404) return true;
    throw new Error((await readEnvelope(answer)).msg || `HTTP ${answer.status}`);
  } catch (error) {
    console.warn('[localCustomer] 附件删除失败:', error);
    return false;
  }
}

export interface SitePhotoUpload {
  /** In the order given, each as it is to be stored in the customer's `site_photos`. */
  addresses: string[];
  /** Those that should have been uploaded and were not; they stand in `addresses` as addresses of the phone. */
  failed: string[];
}

/** Backend addresses of photos that this process has uploaded. */
const photoAddresses = new Map<string, string>();

/** The same for a photo at every attempt, also after a restart: by it the upload whose answer was lost is found. */
function photoName(address: string): string {
  let hash = 0;
  for (let at = 0; at < address.length; at++) hash = (hash * 31 + address.charCodeAt(at)) % 9_999_999_999_971;
  return `site_${hash}.jpg`;
}

async function uploadPhoto(customerId: string, address: string, mayBeDone: boolean): Promise<string> {
  const name = `${customerId} ${address}`;
  let url = photoAddresses.get(name);
  if (!url) {
    const file = { file_uri: address, file_name: photoName(address), file_type: 'image/jpeg' };
    const lookFirst = mayBeDone || unsure.has(name);
    unsure.add(name);
    url = absolute((await uploadCustomerFileToServer(customerId, 'photo', file, lookFirst)).fileUrl);
    photoAddresses.set(name, url);
  }
  return url;
}

/**
 * Uploads what the list holds of the phone. Offline, with uploads switched off, and for a customer that is still to be
 * made, the photos stay on the phone and nothing counts as failed.
 */
export async function uploadSitePhotosToServer(
  customerId: string,
  addresses: readonly string[],
  { mayBeDone = false } = {},
): Promise<SitePhotoUpload> {
  const given = (addresses ?? []).map((address) => String(address ?? '').trim()).filter(Boolean);
  const present = presentId(customerId);
  const staysHere = given.length === 0 || isPendingId(present) || (await isOnPhoneOnly(present));
  const { enabled, sitePhoto } = staysHere
    ? { enabled: false, sitePhoto: false }
    : await getServerUploadSwitches();
  const result: SitePhotoUpload = { addresses: [], failed: [] };
  for (const address of given) {
    let stored = isRemoteAddress(address) ? address : null;
    if (!stored && enabled && sitePhoto) {
      stored = await uploadPhoto(present, address, mayBeDone).catch((error: unknown) => {
        console.warn('[localCustomer] 附件上传失败:', error);
        return null;
      });
      if (!stored) result.failed.push(address);
    }
    result.addresses.push(stored ?? (await keptAddress(address).catch(() => address)));
  }
  return result;
}

/** Adds the photos to those that the customer has by then; what could not be uploaded stays for the next time. */
registerStepRunner(SITE_PHOTOS_STEP, async (customerId, data, occasion) => {
  const { addresses, failed } = await uploadSitePhotosToServer(
    customerId,
    data.addresses as string[],
    occasion,
  );
  const ready = addresses.filter((address) => failed.length === 0 || isRemoteAddress(address));
  const present = readSitePhotos((await getNetCustomer(customerId)).sitePhotos);
  const added = ready.filter((address) => !present.includes(address));
  if (added.length > 0)
    await updateNetCustomer(customerId, { sitePhotos: writeSitePhotos([...present, ...added]) });
  return failed.length > 0
    ? { addresses: addresses.filter((address) => !isRemoteAddress(address)) }
    : undefined;
});
