import type { FormFields } from '../form/FormFields';
import { pickCustomerFiles } from '../pickedFiles';

export type FilesField = 'bills' | 'contracts';

/** Adds what the user picks to the list; a picker that fails adds nothing. */
async function pickInto(fields: FormFields, list: FilesField, source: 'gallery' | 'files'): Promise<void> {
  try {
    await fields.arrival(pickCustomerFiles(source), (added) =>
      fields.change((form) => ({ [list]: [...form[list], ...added] })),
    );
  } catch (error) {
    console.warn('[CustomerFollowup] 选择文件失败:', error);
  }
}

export const handlePickFromGallery = (fields: FormFields, list: FilesField) =>
  pickInto(fields, list, 'gallery');
export const handlePickFromFiles = (fields: FormFields, list: FilesField) => pickInto(fields, list, 'files');
