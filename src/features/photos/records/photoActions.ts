import { openAmapNavigation } from '@/features/maps';
import { copyText } from '@/platform/clipboard';
import { deletePhotoRecord, deletePhotoRecords, isOwnPhoto, type PhotoRecord } from '@/records/photos';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

import { saveToGallery, shareDocument } from '../sharing';
import type { PhotoList } from './PhotoList';

const DANGER = { danger: true };

function pictureAt(address: string): string {
  if (!address) throw new Error('The record has no picture');
  return address;
}

/** Actions for the photos in the list, with their questions and messages. */
export const photoActions = (list: PhotoList, alert: AlertOperations) => ({
  async handleDeleteSingle(record: PhotoRecord): Promise<void> {
    const question = (await isOwnPhoto(record))
      ? '确定要删除这条拍照记录吗？'
      : '确定要删除该小组成员的拍照记录吗？\n（仅删除记录本身，对方手机上的本地照片不受影响）';
    if (!(await alert.showConfirm('删除确认', question, DANGER))) return;
    await deletePhotoRecord(record.id).then(
      list.loadRecords,
      (error: Error) => void alert.showError('删除失败', error.message),
    );
  },

  async handleBatchDelete(): Promise<void> {
    const ids = [...(list.current().selected ?? [])];
    if (ids.length === 0) return;
    if (!(await alert.showConfirm('批量删除', `确定要删除选中的 ${ids.length} 条记录吗？`, DANGER))) return;
    await deletePhotoRecords(ids).catch((error: Error) => void alert.showError('删除失败', error.message));
    list.select(null);
    await list.loadRecords();
  },

  navigate: ({ latitude, longitude, address }: PhotoRecord): Promise<void> =>
    openAmapNavigation({
      lat: Number(latitude),
      lng: Number(longitude),
      name: address || '拍照位置',
    }),

  copyAddress: ({ address }: PhotoRecord): Promise<void> =>
    copyText(address).then(
      () => void alert.showSuccess('已复制地址', address),
      () => void alert.showWarning('复制失败'),
    ),

  /** Returns false when the phone doesn't allow it, so that the user can try another way. */
  async handleSaveToAlbum(address: string): Promise<boolean> {
    try {
      const isSaved = await saveToGallery(pictureAt(address));
      if (isSaved) void alert.showSuccess('保存成功', '照片已保存到相册');
      else void alert.showError('权限不足', '请允许访问相册以保存照片');
      return isSaved;
    } catch (error) {
      console.warn('[photo-records] Save to album error:', error);
      void alert.showError('保存失败', '照片保存失败，请重试');
      return true;
    }
  },

  /** Returns false when the phone can't share, so that the user can try another way. */
  async handleSharePhoto(address: string): Promise<boolean> {
    try {
      const isShared = await shareDocument({ uri: pictureAt(address), type: 'image' });
      if (!isShared) void alert.showError('提示', '当前设备不支持分享功能');
      return isShared;
    } catch (error) {
      console.warn('[photo-records] Share error:', error);
      if ((error as Error).name !== 'AbortError') void alert.showError('分享失败', '照片分享失败，请重试');
      return true;
    }
  },
});
