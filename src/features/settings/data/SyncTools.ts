import { refreshServerUploadSwitches } from '@/core/backend/serverSettings';
import { reasonOf } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import { getPendingCount } from '@/records/customers';
import { getPendingLeadCount } from '@/records/leads';
import {
  getLocalPhotoRecordsOnly,
  isCameraUploadOn,
  photosToSend,
  retryUploadUnuploaded,
} from '@/records/photos';
import { hasToldOfRefusal, runAutoCustomerSync, type SyncResult } from '@/records/upkeep/autoCustomerSync';
import { showToast } from '@/ui/feedback/toast';

import { countPicturesOfSaves } from './waitingSaves';

const countPending = async () => (await getPendingCount()) + (await getPendingLeadCount());

/** Returns how many pictures are still waiting after a run and why, including those of customers and visits. */
async function waitingText(failed: number): Promise<string> {
  const records = (await photosToSend(await getLocalPhotoRecordsOnly())).length - failed;
  const all = records + (await countPicturesOfSaves());
  if (all <= 0) return '';
  const isOff = records > 0 && !(await isCameraUploadOn());
  return `，还有 ${all} 张等待上传${isOff ? '（后台已关闭「拍照记录」照片上传）' : ''}`;
}

const sayFailed = (title: string, error: unknown) =>
  showToast({ kind: 'error', title, text: reasonOf(error, String(error)) });

function outcomeOf(result: SyncResult | null, pending: number): Parameters<typeof showToast>[0] {
  if (result) {
    const { done, failed } = result;
    const text = `成功 ${done} 条${failed > 0 ? `，失败 ${failed} 条稍后重试` : ''}`;
    return { kind: failed > 0 ? 'info' : 'success', title: '同步完成', text };
  }
  return pending > 0
    ? { kind: 'info', title: '同步未完成，请稍后重试' }
    : { kind: 'success', title: '当前没有待同步数据' };
}

/** Lets the user send waiting photos and records to the backend. */
export class SyncTools extends Watched<{ pending: number; isUploading: boolean; isSyncing: boolean }> {
  constructor() {
    super({ pending: 0, isUploading: false, isSyncing: false });
  }

  async count(isWanted: () => boolean): Promise<void> {
    const pending = await countPending();
    if (isWanted()) this.change({ pending });
  }

  readonly uploadPhotos = async (): Promise<void> => {
    this.change({ isUploading: true });
    // An administrator may just have allowed uploads.
    refreshServerUploadSwitches();
    try {
      const { ok, fail } = await retryUploadUnuploaded();
      const waiting = await waitingText(fail);
      const text = `成功 ${ok} 张${fail > 0 ? `，失败 ${fail} 张` : ''}${waiting}`;
      showToast({ kind: fail > 0 || waiting ? 'info' : 'success', title: '补传完成', text });
    } catch (error) {
      sayFailed('补传失败', error);
    }
    this.change({ isUploading: false });
  };

  readonly sendPending = async (): Promise<void> => {
    this.change({ isSyncing: true });
    try {
      const result = await runAutoCustomerSync(true);
      const pending = await countPending();
      this.change({ pending });
      if (!result?.done || !hasToldOfRefusal()) showToast(outcomeOf(result, pending));
    } catch (error) {
      sayFailed('同步失败', error);
    }
    this.change({ isSyncing: false });
  };
}
