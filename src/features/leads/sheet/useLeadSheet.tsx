import { useEffect, useState } from 'react';

import { useWatched } from '@/core/lib/Watched';
import { BusyCover, CardDialog, colors, FieldLabel, type HeaderAction, Segmented, Text } from '@/ui';

import type { LeadList } from '../list/LeadList';
import { LeadTransfer } from './LeadTransfer';
import type { Visibility } from './storeRecords';

/** Whether the lead list offers "导入" and "导出". */
const OFFERS_SPREADSHEET: boolean = false;

const VISIBILITIES = [
  { value: 'self', label: '仅本人' },
  { value: 'group', label: '本小组（默认）' },
] as const;

/** Returns the toolbar buttons for import and export, and the dialogs that they open. */
export function useLeadSheet(list: LeadList) {
  const [transfer] = useState(() => new LeadTransfer(list));
  const { busy, denied } = useWatched(transfer);
  const [isAsking, setAsking] = useState(false);
  const [visibility, setVisibility] = useState<Visibility>('group');
  useEffect(() => void transfer.askPermissions(), [transfer]);

  const tools: HeaderAction[] = [];
  if (OFFERS_SPREADSHEET && !denied.import)
    tools.push({ label: '导入', icon: 'upload', onPress: () => setAsking(true) });
  if (OFFERS_SPREADSHEET && !denied.export)
    tools.push({ label: '导出', icon: 'download', onPress: transfer.handleLeadExport });

  const closeAnd = (work: () => Promise<void>) => {
    setAsking(false);
    void work();
  };
  const overlays = (
    <>
      {isAsking && (
        <CardDialog
          title="导入线索客户"
          onClose={() => setAsking(false)}
          buttons={[
            { label: '下载模板', onPress: () => closeAnd(transfer.handleTemplate) },
            { label: '选择文件导入', onPress: () => closeAnd(() => transfer.handleLeadImport(visibility)) },
          ]}
        >
          <Text color={colors.textSecondary}>建议先下载模板，按模板格式填写后再导入</Text>
          <FieldLabel label="这批名单谁能看到？" />
          <Segmented options={VISIBILITIES} value={visibility} onChange={setVisibility} />
          <Text variant="small" color={colors.textMuted}>
            仅本人＝只存本机、不上送服务器；本小组＝同组可见，其他小组绝对看不到。要扩到本小组以外，请由管理员到后台「数据导入」指定归属。
          </Text>
        </CardDialog>
      )}
      {busy && <BusyCover text={busy === 'import' ? '正在导入...' : '正在导出...'} hint="请勿重复操作" />}
    </>
  );
  return { tools, overlays };
}
