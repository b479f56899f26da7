import type { JobOccasion, JobSchedule } from '@/core/jobs/backgroundJob';
import { useBackgroundJob } from '@/core/jobs/useBackgroundJob';
import { isNetLoggedIn } from '@/core/session/netToken';
import { fileOutageCount } from '@/records/files/filePosts';
import { arePhotosUploaded, retryUploadUnuploaded, type UploadRetryResult } from '@/records/photos';
import { showToast } from '@/ui/feedback/toast';

const SCHEDULE: JobSchedule = {
  firstAfterMs: 5_000,
  everyMs: 600_000,
  onForeground: true,
  onNetworkBack: true,
  onSignIn: true,
};
/** Triggers that follow each other more closely start only one run. */
const MINIMUM_GAP_MS = 60_000;
const TOAST_MS = 2_500;

let isRunning = false;
let lastBegan = 0;
/** How often uploads had stopped getting through when the last run began. */
let knownOutages = 0;

function announce({ ok, fail }: UploadRetryResult): void {
  const text = `成功上传 ${ok} 张${fail > 0 ? `，${fail} 张稍后重试` : ''}`;
  showToast({ kind: 'success', title: '照片已自动补传', text, duration: TOAST_MS });
}

/**
 * Uploads pictures that couldn't be uploaded when they were taken. Returns null when the run was skipped or
 * failed.
 */
export async function runAutoPhotoUpload(force = false): Promise<UploadRetryResult | null> {
  if (isRunning || (!force && Date.now() - lastBegan < MINIMUM_GAP_MS)) return null;
  isRunning = true;
  lastBegan = Date.now();
  knownOutages = fileOutageCount();
  try {
    if (!(await isNetLoggedIn()) || !(await arePhotosUploaded())) return null;
    const result = await retryUploadUnuploaded();
    if (result.ok > 0) announce(result);
    return result;
  } catch (error) {
    console.warn('[autoPhotoUpload]', error);
    return null;
  } finally {
    isRunning = false;
  }
}

/**
 * Uploads pending pictures after an event. When an upload has just failed without an answer, the next run may
 * start within the minute.
 */
export const uploadAfterEvent = (occasion: JobOccasion): Promise<UploadRetryResult | null> =>
  runAutoPhotoUpload(occasion === 'signIn' || (occasion === 'network' && fileOutageCount() > knownOutages));

export function useAutoPhotoUpload(): void {
  useBackgroundJob(SCHEDULE, (_, occasion) => uploadAfterEvent(occasion));
}
