import { canShareFiles, shareFile as openShareSheet } from '@/platform/share';

export { downloadBlobOnWeb, downloadContentOnWeb } from '@/platform/webDownload';

export const isSharingAvailable = (): Promise<boolean> => canShareFiles().catch(() => false);

/** Opens the share sheet and returns whether it was shown. Never fails: the file stays where it is anyway. */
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
