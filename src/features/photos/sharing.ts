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
 * Hands pictures and PDF files on, whatever kind of address they have. All answer false when this phone cannot or may
 * not do it, and fail when it went wrong: the screens have their own texts for both.
 */
export interface Shareable {
  uri: string;
  type: 'image' | 'pdf';
  /** As the user knows it. */
  name?: string | null;
}

/** Long enough for the app that was given a file to have read it. */
const KEPT_FOR_MS = 300_000;
const ENDINGS = { image: /\.(jpe?g|png|webp|gif|hei[cf])$/i, pdf: /\.pdf$/i };

/** What tells the kind of picture stands at the beginning of a data address, which may be very long. */
const isPng = (uri: string): boolean => /image\/png|\.png/i.test(uri.slice(0, 1000));

/** The last part of a name or path, fit for a file and with the ending of its type. */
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

/** Other apps and the gallery take files only: everything else becomes one for a while. */
async function withFile(document: Shareable, work: (file: string) => Promise<unknown>): Promise<void> {
  const { uri } = document;
  if (uri.startsWith('file:')) return void (await work(uri));
  const folder = `${cacheFolder}${makeId('shared')}/`;
  try {
    const file = folder + fileNameFrom(document);
    // The phone downloads only into a folder that is there.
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

/** In the phone's own app for it; where there is none, the user chooses one from the share sheet. */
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

/** False when the user does not allow it. */
export async function saveToGallery(uri: string, name?: string | null): Promise<boolean> {
  if ((await requestPermissionsAsync()).status !== 'granted') return false;
  await withFile({ uri, type: 'image', name }, createAssetAsync);
  return true;
}
