/** Long enough for the browser to have read the file after the click. */
const KEPT_FOR = 60_000;

/** Saves a file where the browser puts downloads. */
export function offerDownload(file: Blob, name: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), KEPT_FOR);
}
