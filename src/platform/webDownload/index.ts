/**
 * Downloads exist in the browser only; the phone passes files on through its share sheet. Offered to features;
 * none calls them.
 */
export const downloadBlobOnWeb: (blob: Blob, fileName: string) => void = () => undefined;

export const downloadContentOnWeb: (content: string, fileName: string, mimeType: string) => void = () =>
  undefined;
