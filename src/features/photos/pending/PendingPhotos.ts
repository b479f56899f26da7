import { newestLoad } from '@/core/lib/async';
import { toggled } from '@/core/lib/selection';
import { Watched } from '@/core/lib/Watched';
import {
  byCaptureTime,
  deletePhotoRecord,
  isCameraUploadOn,
  type PhotoRecord,
  photosToSend,
  readPhotoList,
  uploadPhotoRecords,
  type UploadRetryResult,
} from '@/records/photos';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

interface PendingPhotosState {
  records: readonly PhotoRecord[];
  isLoading: boolean;
  /** False when the backend hasn't answered: the list then contains what the phone knows. */
  isWhole: boolean;
  /** Whether loading failed with nothing to show. */
  hasFailed: boolean;
  /** Whether an upload is running. */
  isBusy: boolean;
  selected: ReadonlySet<string>;
  isUploadAllowed: boolean;
}

/** Faster loads show no spinner. */
const SPINNER_DELAY_MS = 150;

/** The user's own photos whose pictures are on this phone alone. */
export class PendingPhotos extends Watched<PendingPhotosState> {
  private readonly loads = newestLoad();

  constructor(private readonly alert: AlertOperations) {
    super({
      records: [],
      isLoading: true,
      isWhole: true,
      hasFailed: false,
      isBusy: false,
      selected: new Set(),
      isUploadAllowed: true,
    });
  }

  readonly load = async (): Promise<void> => {
    const isNewest = this.loads.start();
    const spinner = setTimeout(() => isNewest() && this.change({ isLoading: true }), SPINNER_DELAY_MS);
    const [listed] = await Promise.all([readPhotoList().catch(() => null), this.askSwitch()]);
    clearTimeout(spinner);
    const { records: all, isWhole } = listed ?? { records: [], isWhole: true };
    const records = (await photosToSend(all)).sort(byCaptureTime);
    const selected = new Set(records.map(({ id }) => id).filter((id) => this.current().selected.has(id)));
    if (isNewest()) this.change({ records, selected, isWhole, hasFailed: !listed, isLoading: false });
  };

  toggle(id: string): void {
    this.change({ selected: toggled(this.current().selected, id) });
  }

  async upload(ids: readonly string[]): Promise<void> {
    if (ids.length === 0 || this.current().isBusy) return;
    this.change({ isBusy: true });
    if ((await this.askSwitch()) === false) {
      this.change({ isBusy: false });
      const advice = '如需上传，请联系管理员在「资料管理 → 附件上传设置」中开启。';
      return void this.alert.showError('上传已关闭', `后台已关闭「拍照记录」照片上传。${advice}`);
    }
    const result = await uploadPhotoRecords(ids).catch((error: unknown) =>
      console.warn('[photo-pending] 补传失败:', error),
    );
    this.change({ isBusy: false, selected: new Set() });
    await this.load();
    if (result) this.report(result);
  }

  async remove(id: string): Promise<void> {
    const { showConfirm, showError } = this.alert;
    if (!(await showConfirm('删除确认', '删除后本机照片也会一起清除，确定删除吗？', { danger: true })))
      return;
    await deletePhotoRecord(id).then(
      () => this.load(),
      (error: Error) => void showError('删除失败', error.message),
    );
  }

  /** Returns null when unknown. */
  private async askSwitch(): Promise<boolean | null> {
    const isUploadAllowed = await isCameraUploadOn().catch(() => null);
    if (isUploadAllowed !== null) this.change({ isUploadAllowed });
    return isUploadAllowed;
  }

  private report({ ok, fail }: UploadRetryResult): void {
    const { showSuccess, showWarning } = this.alert;
    if (fail === 0) void showSuccess('补传完成', `已成功上传 ${ok} 张照片`);
    else void showWarning('部分上传失败', `成功 ${ok} 张，失败 ${fail} 张（多为网络问题，可稍后重试）`);
  }
}
