import { offerDownload } from '../web/offerDownload.web';

export const downloadBlobOnWeb = offerDownload;

export const downloadContentOnWeb = (content: string, fileName: string, mimeType: string): void =>
  offerDownload(new Blob([content], { type: mimeType }), fileName);
