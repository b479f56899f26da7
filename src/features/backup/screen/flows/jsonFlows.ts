import { readJsonChunked, writeJsonChunked } from '@/core/exchange/chunked/json';
import { logDataExit } from '@/core/exchange/dataExitAudit';
import { shareFile } from '@/core/exchange/fileSharing';
import { failureMessage } from '@/core/lib/errors';
import { getAppMode } from '@/core/session/connectionMode';
import { pickDocuments } from '@/platform/documentPicker';
import { deletePickedCopies } from '@/platform/documentPicker/pickedCopy';
import { withMarkedPictures } from '@/records/customers';
import { showAlert } from '@/ui/dialogs';

import { type BackupData, countOf, type Member } from '../../data/backupData';
import { prepareEventRestore } from '../../data/restoredEvents';
import { isBackup } from '../../data/check';
import { getAllLocalData } from '../../data/collecting';
import { filesApartText, gapsOf, gapsText, notInCalendarText } from '../../data/gaps';
import { appendLocalData, importAllLocalData, isWrittenHere, mergeLocalData } from '../../data/importing';
import { JSON_TYPE, minuteStamp } from '../../fileNames';
import { JSON_FOLDER } from '../../ownCopies';
import type { DataScreen } from '../DataScreen';
import { recordCountOf } from './counts';
import { CANCEL, checkTransfer, overwriteWarning, leaveMessage, noteBackup, overwriteButton } from './steps';

/** The backup of the records alone, as one JSON file. */

const askingToRetry = (title: string) => (error: unknown) => {
  console.error(`[WifiSync] ${title}:`, error);
  showAlert(title, failureMessage(error, '请重试'));
};

export const handleExport = (screen: DataScreen): Promise<void> =>
  screen.whileBusy('export', () => exportSnapshot(screen), askingToRetry('导出失败'));

async function exportSnapshot(screen: DataScreen): Promise<void> {
  const withheld = await checkTransfer(screen, 'export');
  if (!withheld) return;
  screen.report(0, '正在收集数据...');
  screen.report(20, '正在收集数据...');
  const snapshot = await getAllLocalData(withheld.members, { isMarked: true });
  const gaps = gapsOf(snapshot, 0, withheld.members);
  const apart = await filesApartText(snapshot);
  const uri = `${JSON_FOLDER}数据备份_${minuteStamp()}.json`;
  screen.report(50, '正在生成文件...');
  await writeJsonChunked(uri, snapshot, { fill: withMarkedPictures });
  screen.report(95, '正在打开分享...');
  await shareFile(uri, { mimeType: JSON_TYPE, dialogTitle: '导出数据' });
  await noteBackup(screen, uri, 'json', snapshot, gaps);

  const count = countOf(snapshot, 'customers');
  void logDataExit({ module: '数据备份和迁移', kind: 'backup', count, entity: 'app_backup' });
  showAlert(
    '导出成功',
    `数据已导出，可以通过微信、QQ、蓝牙等方式发送给其他设备${gapsText(gaps)}${apart}${withheld.note}`,
  );
  await leaveMessage('数据导出成功', `已导出客户 ${count} 条、拜访记录 ${countOf(snapshot, 'visits')} 条`);
}

/** Imports the data and returns the texts for the dialog and the message. */
type Mode = (
  data: BackupData,
  isNetwork: boolean,
) => Promise<{ result: string; name: string; message: string }>;

const skipping: Mode = async (data) => {
  const { added, unchanged } = await appendLocalData(data);
  return {
    result: `跳过模式完成\n\n新增：${added} 条\n跳过：${unchanged} 条`,
    name: '跳过模式',
    message: `新增 ${added} 条，跳过 ${unchanged} 条`,
  };
};

const merging: Mode = async (data) => {
  const { added, updated, unchanged } = await mergeLocalData(data);
  return {
    result: `智能模式导入完成\n\n新增：${added} 条\n更新：${updated} 条\n无变动：${unchanged} 条`,
    name: '智能模式',
    message: `新增 ${added} 条，更新 ${updated} 条`,
  };
};

const COUNTED: readonly Member[] = ['customers', 'visits', 'outcallCustomers', 'fuelRecords', 'reminders'];

const overwriting: Mode = async (data, isNetwork) => {
  await importAllLocalData(data);
  const total = countOf(data, ...COUNTED.filter((member) => isWrittenHere(member, isNetwork)));
  return {
    result: `数据已全覆盖导入\n\n共导入：${total} 条`,
    name: '全覆盖模式',
    message: `共导入 ${total} 条数据`,
  };
};

const LISTED: readonly [label: string, Member][] = [
  ['客户', 'customers'],
  ['拜访记录', 'visits'],
  ['线索客户', 'outcallCustomers'],
  ['油费记录', 'fuelRecords'],
  ['行车记录', 'drivingRecords'],
  ['提醒', 'reminders'],
];

function withoutMembers(data: BackupData, members: readonly Member[]): BackupData {
  if (members.length === 0) return data;
  const none = Object.fromEntries(members.map((member) => [member, null]));
  return { ...data, ...none, unread: [...(data.unread ?? []), ...members] };
}

/** Returns null if the file isn't a backup, after telling the user. */
async function readBackup(uri: string): Promise<BackupData | null> {
  let refusal = '文件里没有识别到备份数据，请选择本应用「数据备份和迁移」导出的 .json 文件';
  try {
    const data = await readJsonChunked(uri);
    if (isBackup(data)) return data;
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    refusal = '这不是有效的备份文件（JSON 解析失败），请选择本应用导出的 .json 备份';
  }
  showAlert('导入失败', refusal);
  return null;
}

export const handleImport = (screen: DataScreen): Promise<void> =>
  screen.whileBusy('import', () => offerModes(screen), askingToRetry('导入失败'));

async function offerModes(screen: DataScreen): Promise<void> {
  const withheld = await checkTransfer(screen, 'import');
  if (!withheld) return;
  const [file] = await pickDocuments({ types: [JSON_TYPE, 'text/plain', 'application/octet-stream', '*/*'] });
  const whole = file && (await readBackup(file.uri).finally(() => deletePickedCopies(file)));
  if (!file || !whole) return;
  const data = withoutMembers(whole, withheld.members);
  const recordCount = await recordCountOf(data);

  const importIn = async (mode: Mode) => {
    const isNetwork = (await getAppMode()) === 'network';
    const restoreEvents = await prepareEventRestore();
    const { result, name, message } = await mode(data, isNetwork);
    const gaps = notInCalendarText(await restoreEvents(data));
    await screen.addToHistory({
      type: 'import',
      fileType: 'json',
      fileName: file.name || 'imported_data.json',
      recordCount,
      dateRange: { earliest: '', latest: '' },
    });
    const staysHere = isNetwork && recordCount.customers > 0;
    showAlert(
      '导入成功',
      result +
        gaps +
        (staysHere ? '\n\n客户和拜访记录只存入本机（离线版），未上传服务器' : '') +
        withheld.note,
    );
    await leaveMessage(`数据导入成功（${name}）`, message);
  };
  const start = (mode: Mode) => () =>
    screen.whileBusy('import', () => importIn(mode), askingToRetry('导入失败'));

  const lines = LISTED.map(([label, member]) => `- ${label}：${countOf(data, member)} 条`);
  showAlert('导入数据', `检测到数据：\n${lines.join('\n')}\n\n选择导入模式：`, [
    CANCEL,
    { text: '跳过模式', onPress: start(skipping) },
    { text: '智能模式（推荐）', onPress: start(merging) },
    overwriteButton(screen, { warning: overwriteWarning('所有数据'), overwrite: start(overwriting) }),
  ]);
}
