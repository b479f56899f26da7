import { saveToGallery, shareDocument } from '@/features/photos';
import { resolvePhotoUri } from '@/records/photos';
import { showAlert } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

async function handleSharePhoto(uri: string): Promise<void> {
  try {
    if (!(await shareDocument({ uri, type: 'image' }, '分享现场照片')))
      showAlert('提示', '当前设备不支持分享功能');
  } catch {
    showAlert('提示', '分享失败，请重试');
  }
}

async function handleSavePhotoToGallery(uri: string): Promise<void> {
  try {
    if (await saveToGallery(uri)) showToast({ kind: 'success', title: '已保存到相册' });
    else showAlert('提示', '需要相册权限才能保存图片');
  } catch {
    showAlert('提示', '保存到相册失败，请重试');
  }
}

/** Opens the menu for a long-pressed photo of a customer or visit. */
export function handlePhotoLongPress(photo: string, onRemove: () => void, mayShare = true): void {
  const uri = resolvePhotoUri(photo);
  showAlert('照片操作', '选择操作', [
    ...(mayShare ? [{ text: '分享', onPress: () => void handleSharePhoto(uri) }] : []),
    { text: '保存到相册', onPress: () => void handleSavePhotoToGallery(uri) },
    { text: '删除', style: 'destructive', onPress: onRemove },
    { text: '取消', style: 'cancel' },
  ]);
}
