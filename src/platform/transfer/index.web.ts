import { blobOf, moveFile, openWriter, removeFile } from '../fileSystem/index.web';
import { downloadTo } from './downloadTo';
import { sendForm } from './sendForm';
import type { Download, DownloadOptions, UploadAnswer, UploadOptions, UploadPart } from './types';

export async function uploadFiles(
  url: string,
  parts: UploadPart[],
  options: UploadOptions = {},
): Promise<UploadAnswer> {
  const form = new FormData();
  for (const { uri, field, fileName, type } of parts) {
    form.append(field, new Blob([await blobOf(uri)], { type }), fileName);
  }
  return sendForm(url, form, options);
}

export const downloadFile = (url: string, uri: string, options: DownloadOptions = {}): Download =>
  downloadTo({ openWriter, moveFile, removeFile }, url, uri, options);
