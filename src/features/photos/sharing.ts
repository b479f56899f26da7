import { harmlessFileName } from '@/core/exchange/newFile';
import { makeId } from '@/core/lib/ids';
import { decodeBase64 } from '@/platform/base64';
import { cacheFolder, copyFile, makeFolder, removeFile, writeBytes } from '@/platform/fileSystem';
import { canShareFiles, openFile, shareFile } from '@/platform/share';
import { downloadFile } from '@/platform/transfer';
import { isRemoteAddress } from '@/records/base/sitePhotos';
import { extractBase64FromDataUri, isDataUri } from '@/records/files/persistentUri';
import { resolvePhotoUri } from '@/records/photos';

import { createAssetAsync, requestPermissionsAsync } from './mediaLibrary';

/**
 * Shares, opens and saves pictures and PDF files with any kind of address. All functions return false when the
 * phone can't do this or the user doesn't allow it, and throw on errors: the screens have different messages
 * for the two.
 */

export interface Shareable {
  uri: string;
  type: 'image' | 'pdf';
  /** The name known to the user. */
  name?: string | null;
}

/** Long enough for the other app to read the file. */
const KEPT_FOR_MS = 300_000;
const ENDINGS = { image: /\.(jpe?g|png|webp|gif|hei[cf])$/i, pdf: /\.pdf$/i };

/** Tells whether the picture is a PNG, judged by the beginning of the address: a data URI may be very long. */
const isPng = (uri: string): boolean => /image\/png|\.png/i.test(uri.slice(0, 1000));

/** Returns the last part of a name or path as a valid file name with the right extension. */
export function fileNameFrom({ uri, type, name }: Shareable): string {
  const address = isDataUri(uri) ? '' : (uri.split(/[?#]/)[0] ?? '');
  const last = harmlessFileName(name || address);
  if (ENDINGS[type].test(last)) return last;
  return `${last || type}.${type === 'pdf' ? 'pdf' : isPng(uri) ? 'png' : 'jpg'}`;
}

async function bring(uri: string, file: string): Promise<void> {
  if (isDataUri(uri)) return writeBytes(file, decodeBase64(extractBase64FromDataUri(uri)));
  if (!isRemoteAddress(uri)) return copyFile(uri, file);
  const answer = await downloadFile(resolvePhotoUri(uri), file).result;
  if (!answer || answer.status < 200 || answer.status > 299) throw new Error(`HTTP ${answer?.status}`);
}

/**
 * Passes the document as a file to `work`. Other apps and the gallery only accept files, so anything else is
 * written to a temporary one.
 */
async function withFile(document: Shareable, work: (file: string) => Promise<unknown>): Promise<void> {
  const { uri } = document;
  if (uri.startsWith('file:')) return void (await work(uri));
  const folder = `${cacheFolder}${makeId('shared')}/`;
  try {
    const file = folder + fileNameFrom(document);
    // Downloads fail when the folder doesn't exist.
    await makeFolder(folder);
    await bring(uri, file);
    await work(file);
  } finally {
    setTimeout(() => void removeFile(folder).catch(() => undefined), KEPT_FOR_MS);
  }
}

const mimeOf = ({ uri, type }: Shareable): string =>
  type === 'pdf' ? 'application/pdf' : isPng(uri) ? 'image/png' : 'image/jpeg';

export async function shareDocument(document: Shareable, title?: string): Promise<boolean> {
  if (!(await canShareFiles())) return false;
  const name = isDataUri(document.uri) ? `share_${Date.now()}` : document.name;
  await withFile({ ...document, name }, (file) => shareFile(file, { type: mimeOf(document), title }));
  return true;
}

/** Opens the document in the phone's app for it. Without one, the user chooses an app in the share sheet. */
export async function openDocument(document: Shareable): Promise<boolean> {
  let isOpened = false;
  await withFile(document, async (file) => {
    isOpened = await openFile(file, mimeOf(document));
    if (isOpened || !(await canShareFiles())) return;
    await shareFile(file);
    isOpened = true;
  });
  return isOpened;
}

/** Returns false when the user doesn't allow it. */
export async function saveToGallery(uri: string, name?: string | null): Promise<boolean> {
  if ((await requestPermissionsAsync()).status !== 'granted') return false;
  await withFile({ uri, type: 'image', name }, createAssetAsync);
  return true;
}
