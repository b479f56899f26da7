import { saveToGallery, shareDocument } from '@/features/photos';
import { pickImages, takePhoto } from '@/platform/imagePicker';
import { requestPermission } from '@/platform/permissions';
import { ensurePersistentUri } from '@/records/files/persistentUri';
import { resolvePhotoUri } from '@/records/photos';
import { showAlert } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

/** Photos of a visit carry their content in their address: the visit keeps them itself. */

const failed = (title: string) => (error: unknown) => {
  console.warn(title, error);
  showToast({ kind: 'error', title });
  return [];
};

/** Answers the photos to add; why there are none has been said. */
export async function handleTakePhoto(): Promise<string[]> {
  const take = async () => {
    if (!(await requestPermission('camera'))) {
      showToast({ kind: 'error', title: '请授权相机权限' });
      return [];
    }
    const photo = await takePhoto();
    return photo ? [await ensurePersistentUri(photo.uri)] : [];
  };
  return take().catch(failed('拍照失败，请重试'));
}

export async function handlePickPhotoFromGallery(): Promise<string[]> {
  const pick = async () => {
    const photos: string[] = [];
    for (const { uri } of await pickImages()) photos.push(await ensurePersistentUri(uri));
    return photos;
  };
  return pick().catch(failed('选择照片失败，请重试'));
}

export async function handleSharePhoto(uri: string): Promise<void> {
  try {
    if (!(await shareDocument({ uri, type: 'image' }, '分享现场照片')))
      showAlert('提示', '当前设备不支持分享功能');
  } catch {
    showAlert('提示', '分享失败，请重试');
  }
}

export async function handleSavePhotoToGallery(uri: string): Promise<void> {
  try {
    if (await saveToGallery(uri)) showToast({ kind: 'success', title: '已保存到相册' });
    else showAlert('提示', '需要相册权限才能保存图片');
  } catch {
    showAlert('提示', '保存到相册失败，请重试');
  }
}

/** For a photo that was pressed long. */
export function handlePhotoLongPress(photo: string, onRemove: () => void): void {
  const uri = resolvePhotoUri(photo);
  showAlert('照片操作', '选择操作', [
    { text: '分享', onPress: () => void handleSharePhoto(uri) },
    { text: '保存到相册', onPress: () => void handleSavePhotoToGallery(uri) },
    { text: '删除', style: 'destructive', onPress: onRemove },
    { text: '取消', style: 'cancel' },
  ]);
}
