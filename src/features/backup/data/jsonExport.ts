import { readJsonChunked, writeJsonChunked } from '@/core/exchange/chunked/json';
import { shareFile } from '@/core/exchange/fileSharing';
import { todayKey } from '@/core/lib/dateKeys';
import { documentFolder } from '@/platform/fileSystem';

import { logErrors } from '../failures';
import { checkedExportData } from './check';
import { collectExportData } from './collecting';
import { replaceByExport } from './importing';

/** The versioned export as a text or a file of its own. Offered to screens; none calls it. */

export const exportToJSON = async (): Promise<string> => JSON.stringify(await collectExportData(), null, 2);

export const exportAndShare = (): Promise<void> =>
  logErrors('Export failed:', async () => {
    const uri = `${documentFolder}客户数据备份_${todayKey()}.json`;
    await writeJsonChunked(uri, await collectExportData());
    await shareFile(uri, { dialogTitle: '导出 CRM 数据' });
  });

export const importFromJSON = (text: string): Promise<void> =>
  logErrors('Import failed:', async () =>
    replaceByExport(checkedExportData(JSON.parse(text.replace(/^\uFEFF/, '')))),
  );

export const importFromFile = (uri: string): Promise<void> =>
  logErrors('Import from file failed:', async () =>
    replaceByExport(checkedExportData(await readJsonChunked(uri))),
  );
