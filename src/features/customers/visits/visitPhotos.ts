import { pickImages, takePhoto } from '@/platform/imagePicker';
import { requestPermission } from '@/platform/permissions';
import { ensurePersistentUri } from '@/records/files/persistentUri';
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
