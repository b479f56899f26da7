/** Downloads exist in the browser only; the phone passes files on through its share sheet. Nothing calls this yet. */
export const downloadBlobOnWeb: (blob: Blob, fileName: string) => void = () => undefined;

export const downloadContentOnWeb: (content: string, fileName: string, mimeType: string) => void = () =>
  undefined;
