import { NO_SHARE_SHEET } from '@/core/exchange/newFile';
import { cacheFolder, copyFile, fileInfo } from '@/platform/fileSystem';
import { canShareFiles, shareFile } from '@/platform/share';

export const NO_PICTURE = '无法生成图片';

/** Hands a captured report to the share sheet, under a name that says what it is. */
export async function shareReportImage(captured: string): Promise<void> {
  if (!captured || !(await fileInfo(captured)).exists) throw new Error(NO_PICTURE);
  const uri = `${cacheFolder}统计图表_${Date.now()}.png`;
  await copyFile(captured, uri);
  if (!(await canShareFiles())) throw new Error(NO_SHARE_SHEET);
  await shareFile(uri, { type: 'image/png', title: '分享拜访记录图片' });
}
