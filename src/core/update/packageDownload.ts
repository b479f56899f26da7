import { BASE } from '@/core/backend/apiClient';
import { delay, inTurn } from '@/core/lib/async';
import { jsonEntry } from '@/core/storage/jsonEntry';
import { appUpdater } from '@/platform/appUpdater';
import { documentFolder, fileInfo, removeFile } from '@/platform/fileSystem';
import { downloadFile } from '@/platform/transfer';
import type { Download } from '@/platform/transfer/types';

import { resolveApkUrl } from './appUpdate';
import { transferMeter, type TransferProgress } from './transferFigures';
import {
  hideUpdateProgress,
  setUpdatePhase,
  showUpdateProgress,
  updateUpdateProgress,
} from './updateProgress';

/** The last downloaded package. It is kept until this version is installed. */
export interface CachedApkMeta {
  uri: string;
  version: string;
  /** Size in bytes; 0 when unknown. */
  size: number;
  /** Address as the backend gave it. */
  apkUrl: string;
  at: number;
}

export interface DownloadControl {
  cancelled: boolean;
  /** The running download. */
  resumable?: Download;
}

/** How long the progress card announces the installer before it closes. */
const INSTALLING_SHOWN_MS = 700;

const record = jsonEntry<CachedApkMeta | null>('app_update_cached_apk_v1', {
  empty: () => null,
  accepts: (value) => typeof value === 'object',
  unreadableIsEmpty: true,
});

export const getCachedApkMeta = record.read;

/**
 * Downloads an update with a progress card and opens the installer. Never fails; "fallback" means that the
 * browser has to download it.
 */
export async function startInAppUpdate(
  version: string,
  apkUrl: string,
  expectedSize = 0,
): Promise<'done' | 'cancelled' | 'fallback'> {
  if (await installCachedApk(version, expectedSize)) return 'done';
  return new Promise((resolve) => {
    const control: DownloadControl = { cancelled: false };
    showUpdateProgress(version, () => {
      control.cancelled = true;
      control.resumable?.pause().catch(() => undefined);
      hideUpdateProgress();
      resolve('cancelled');
    });
    const work = async () => {
      await downloadAndInstallApk(apkUrl, updateUpdateProgress, control, version, expectedSize);
      if (control.cancelled) return;
      setUpdatePhase('installing');
      await delay(INSTALLING_SHOWN_MS);
    };
    void work()
      .then(
        () => 'done' as const,
        () => 'fallback' as const,
      )
      .then((result) => {
        // Cancelling has hidden the card already; by now it may show the next attempt.
        if (control.cancelled) return;
        hideUpdateProgress();
        resolve(result);
      });
  });
}

/** Resolves when the installer is open. Rejects with NO_URL, CANCELLED, DOWNLOAD_FAILED and the like. */
export async function downloadAndInstallApk(
  apkUrl: string,
  onProgress: (progress: TransferProgress) => void,
  control: DownloadControl,
  version = '',
  expectedSize = 0,
): Promise<void> {
  const address = resolveApkUrl(apkUrl);
  if (!address) throw new Error('NO_URL');
  if (!isTrusted(address)) throw new Error('ADDRESS_REFUSED');
  const uri = apkFilePath(version, address);
  // One at a time: a cancelled download may still be removing its file when the next one starts.
  await inTurn('package download', async () => {
    if (await isApkIntact(uri, expectedSize)) {
      const { size } = await fileInfo(uri);
      onProgress({ percent: 100, speedBps: 0, writtenBytes: size, totalBytes: size, etaSeconds: 0 });
      await writeCachedApk({ uri, version, size, apkUrl, at: Date.now() });
    } else {
      await download(address, uri, onProgress, control);
      await writeCachedApk({ uri, version, size: expectedSize, apkUrl, at: Date.now() });
    }
  });
  await launchInstaller(uri);
}

/** Only HTTPS and the backend itself are trusted: elsewhere, an attacker could replace the package. */
const isTrusted = (address: string) => /^https:\/\//i.test(address) || address.startsWith(`${BASE}/`);

/** Returns the same path for the same version and address, so that a finished download is found again. */
export const apkFilePath = (version: string, address: string): string =>
  `${documentFolder}update_${version.replace(/[^A-Za-z0-9._-]/g, '')}_${urlHash(address)}.apk`;

export function urlHash(address: string): string {
  let hash = 0;
  for (let index = 0; index < address.length; index++) hash = (hash * 31 + address.charCodeAt(index)) | 0;
  return Math.abs(hash).toString(36);
}

async function download(
  address: string,
  uri: string,
  onProgress: (progress: TransferProgress) => void,
  control: DownloadControl,
): Promise<void> {
  const meter = transferMeter(Date.now());
  try {
    await removeFile(uri).catch(() => undefined);
    if (control.cancelled) throw new Error('CANCELLED');
    control.resumable = downloadFile(address, uri, {
      onProgress({ writtenBytes, totalBytes }) {
        const progress = control.cancelled ? null : meter(writtenBytes, totalBytes, Date.now());
        if (progress) onProgress(progress);
      },
    });
    const result = await control.resumable.result;
    if (result?.status !== 200) throw new Error('DOWNLOAD_FAILED');
  } catch (error) {
    if (control.cancelled) throw new Error('CANCELLED');
    throw error instanceof Error && error.message ? error : new Error('DOWNLOAD_FAILED');
  }
  if (control.cancelled) throw new Error('CANCELLED');
}

/** Stores which package was downloaded last and deletes the previous one, which is no longer needed. */
async function writeCachedApk(meta: CachedApkMeta): Promise<void> {
  const before = await record.read();
  if (before?.uri && before.uri !== meta.uri) await removeFile(before.uri).catch(() => undefined);
  await record.write(meta).catch(() => undefined);
}

async function isApkIntact(uri: string, expectedSize: number): Promise<boolean> {
  try {
    const { exists, isFolder, size } = await fileInfo(uri);
    return exists && !isFolder && size > 0 && (expectedSize <= 0 || size === expectedSize);
  } catch {
    return false;
  }
}

/** Opens the installer for the package downloaded last, if it is whole and of this version. Never fails. */
export async function installCachedApk(version?: string, expectedSize = 0): Promise<boolean> {
  const cached = await record.read();
  if (!cached?.uri || (version && cached.version && version !== cached.version)) return false;
  if (!(await isApkIntact(cached.uri, expectedSize || cached.size))) return false;
  return launchInstaller(cached.uri).then(
    () => true,
    () => false,
  );
}

export async function clearCachedApk(): Promise<void> {
  const cached = await record.read();
  if (cached?.uri) await removeFile(cached.uri).catch(() => undefined);
  await record.remove().catch(() => undefined);
}

let inInstaller = false;

async function launchInstaller(uri: string): Promise<void> {
  if (!appUpdater) throw new Error('INSTALL_MODULE_MISSING');
  const contentUri = await appUpdater.contentUriOf(uri);
  inInstaller = true;
  try {
    await appUpdater.installApk(contentUri);
  } catch (error) {
    inInstaller = false;
    throw error;
  }
}

/** Returns true at the first return to the foreground after the installer was opened. */
export function isBackFromInstaller(): boolean {
  const isBack = inInstaller;
  inInstaller = false;
  return isBack;
}
