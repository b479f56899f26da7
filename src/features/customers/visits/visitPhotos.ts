import { pickImages, takePhoto } from '@/platform/imagePicker';
import type { PickedImage } from '@/platform/imagePicker/types';
import { requestPermission } from '@/platform/permissions';
import { ensurePersistentUri } from '@/records/files/persistentUri';
import { showToast } from '@/ui/feedback/toast';

/** Photos are stored in the visit itself: their address contains the picture. */

const failed = (title: string) => (error: unknown) => {
  console.warn(title, error);
  showToast({ kind: 'error', title });
  return [];
};

export async function embedPictures(picked: readonly PickedImage[]): Promise<string[]> {
  const photos: string[] = [];
  for (const { uri } of picked) photos.push(await ensurePersistentUri(uri));
  return photos;
}

/** Returns the photos to add. If there are none because of an error, the user has been told. */
export async function handleTakePhoto(): Promise<string[]> {
  const take = async () => {
    if (!(await requestPermission('camera'))) {
      showToast({ kind: 'error', title: '请授权相机权限' });
      return [];
    }
    const photo = await takePhoto();
    return embedPictures(photo ? [photo] : []);
  };
  return take().catch(failed('拍照失败，请重试'));
}

export const handlePickPhotoFromGallery = (): Promise<string[]> =>
  pickImages().then(embedPictures).catch(failed('选择照片失败，请重试'));
