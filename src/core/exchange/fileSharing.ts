import { canShareFiles, shareFile as openShareSheet } from '@/platform/share';

export { downloadBlobOnWeb, downloadContentOnWeb } from '@/platform/webDownload';

export const isSharingAvailable = (): Promise<boolean> => canShareFiles().catch(() => false);

/** For files that stay where they are, shared or not: tells whether the sheet was shown, and never fails. */
export async function shareFile(
  uri: string,
  { mimeType, dialogTitle }: { mimeType?: string; dialogTitle?: string } = {},
): Promise<boolean> {
  try {
    if (!(await canShareFiles())) {
      console.warn('[FileSharing] Sharing not available on this device');
      return false;
    }
    await openShareSheet(uri, { type: mimeType, title: dialogTitle });
    return true;
  } catch (error) {
    console.error('[FileSharing] Share error:', error);
    return false;
  }
}
