import type { FormFields } from '../form/FormFields';
import { addPickedFiles } from '../pickedFiles';

export type FilesField = 'bills' | 'contracts';

/** Adds the files that the user picks; nothing if the picker fails. */
async function pickInto(fields: FormFields, list: FilesField, source: 'gallery' | 'files'): Promise<void> {
  try {
    await addPickedFiles(fields, list, source);
  } catch (error) {
    console.warn('[CustomerFollowup] 选择文件失败:', error);
  }
}

export const handlePickFromGallery = (fields: FormFields, list: FilesField) =>
  pickInto(fields, list, 'gallery');
export const handlePickFromFiles = (fields: FormFields, list: FilesField) => pickInto(fields, list, 'files');
