import { makeId } from '@/core/lib/ids';
import { pickDocuments } from '@/platform/documentPicker';
import type { PickedFile } from '@/platform/documentPicker/types';
import { pickImages } from '@/platform/imagePicker';
import type { PickedImage } from '@/platform/imagePicker/types';
import type { CustomerFile } from '@/records/base/types';

import type { FormFields } from './form/FormFields';

/** Creates a bill or contract from what the user picked in the gallery or among the phone's files. */
export function customerFileFrom(
  picked: PickedImage | PickedFile,
  { customerId = '', name }: { customerId?: string; name?: string } = {},
): CustomerFile {
  const pickedName = 'name' in picked ? picked.name : picked.fileName;
  const isPdf = /pdf/i.test(picked.type ?? '') || /\.pdf$/i.test(pickedName ?? '');
  return {
    id: makeId('', 9, ''),
    customer_id: customerId,
    file_name: name || pickedName || '未知文件',
    file_uri: picked.uri,
    file_type: isPdf ? 'pdf' : 'image',
    file_size: picked.size ?? 0,
    created_at: new Date().toISOString(),
  };
}

/** Lets the user pick any number of pictures from the gallery, or of PDF files. */
async function pickCustomerFiles(source: 'gallery' | 'files'): Promise<CustomerFile[]> {
  const picked =
    source === 'gallery'
      ? await pickImages()
      : await pickDocuments({ types: ['application/pdf'], multiple: true });
  return picked.map((file) => customerFileFrom(file));
}

/** Adds what the user picks to a list of the form. */
export const addPickedFiles = (
  fields: FormFields,
  list: 'bills' | 'contracts',
  source: 'gallery' | 'files',
): Promise<void> => fields.addPicked(list, pickCustomerFiles(source));
