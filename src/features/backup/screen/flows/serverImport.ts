import { isRecord } from '@/core/lib/json';
import { getNetUser } from '@/core/session/netToken';
import { isAdministrator } from '@/core/session/roles';
import { firstNonEmpty, readStoredList } from '@/records/base/fields';
import { isRemoteAddress } from '@/records/base/sitePhotos';
import { importBackup, type ImportOptions, type ImportOwner } from '@/records/customers';
import { isDataUri } from '@/records/files/persistentUri';
import { showAlert } from '@/ui/dialogs';

import { readExportDataFromZip } from '../../archive/fullImport';
import { turnAddresses } from '../../data/addresses';
import { divideCustomers, keepDrafts } from '../../data/drafts';
import type { DataScreen } from '../DataScreen';
import { CANCEL, guardServerDataSwitch, leaveMessage, overwriteButton, showingFailure } from './steps';

/** In the network edition an archive's customers go to the backend. */

const MOST_EXAMPLES = 3;

type Mode = ImportOptions['mode'];

/**
 * Removes files that are only on this phone, since nobody else can open them. A list that would lose pictures
 * is left out, so that it doesn't replace the one on the backend; new customers get the rest of it.
 */
function withoutFiles(customer: unknown, mode: Mode): unknown {
  if (!isRecord(customer)) return customer;
  const isSendable = (address: string) => isRemoteAddress(address) || isDataUri(address);
  const sent = turnAddresses('customers', customer, (address) => (isSendable(address) ? address : null));
  const isNew = mode === 'overwrite' || mode === 'skip';
  const isWhole = (field: string) => sent[field] === customer[field];
  return Object.fromEntries(
    Object.entries(sent).filter(
      ([field]) => isWhole(field) || (isNew && readStoredList(sent[field])?.length),
    ),
  );
}

type Divided = Awaited<ReturnType<typeof divideCustomers>>;

async function send({ customers, drafts }: Divided, owner: ImportOwner, mode: Mode) {
  await keepDrafts(drafts);
  const rows = customers.map((customer) => withoutFiles(customer, mode));
  const { imported, updated = 0, skipped, failed = [] } = await importBackup(rows, owner, mode);
  const counts = `• 新增：${imported}\n• 更新：${updated}\n• 跳过：${skipped}\n• 失败：${failed.length}`;
  const examples = failed.length > 0 ? `\n\n失败示例：\n${failed.slice(0, MOST_EXAMPLES).join('\n')}` : '';
  showAlert('导入完成', `共 ${customers.length} 条客户\n\n${counts}${examples}`);
  await leaveMessage('数据导入服务器成功', `导入模式 ${mode}：新增 ${imported}，更新 ${updated}`);
}

function offerModes(screen: DataScreen, rows: Divided, owner: ImportOwner): void {
  const start = (mode: Mode) => () =>
    screen.whileBusy('import', () => send(rows, owner, mode), showingFailure('导入失败'));
  const whose = owner.type === 'team' ? '该团队名下' : '您名下';
  const question = `将导入 ${rows.customers.length} 条客户到服务器（照片、拜访记录、线索等不会导入）：`;
  showAlert('选择导入模式', question, [
    CANCEL,
    { text: '合并（同名更新）', onPress: start('merge') },
    { text: '只留最新', onPress: start('latest') },
    { text: '跳过（只补新）', onPress: start('skip') },
    overwriteButton(screen, {
      text: '覆盖（清空后导入）',
      warning: `【警告】此操作将先删除服务器上${whose}的全部客户及其拜访记录、账单和合同，再导入客户！确定要继续吗？`,
      overwrite: start('overwrite'),
    }),
  ]);
}

/** Returns the administrator's team; null for other users, or if there is none. */
async function teamToOffer(): Promise<string | null> {
  const user = await getNetUser().catch(() => null);
  if (!isAdministrator(user?.role)) return null;
  const team = firstNonEmpty({ ...user }, 'team_id', 'teamId');
  return team === undefined ? null : String(team);
}

/** Resolves when the first question is shown. */
export async function importZipToServer(screen: DataScreen, fileUri: string): Promise<void> {
  if (!(await guardServerDataSwitch(screen, 'import'))) return;
  try {
    const { customers } = await readExportDataFromZip(fileUri);
    const rows = await divideCustomers(Array.isArray(customers) ? customers : []);
    if (rows.customers.length === 0) {
      await keepDrafts(rows.drafts);
      return showAlert('无可导入数据', '该备份里没有客户数据（网络版当前按客户数据导入）。');
    }
    const teamId = await teamToOffer();
    if (teamId === null) return offerModes(screen, rows, { type: 'self' });
    showAlert('导入到哪', '管理员导入：请选择归属', [
      { text: '归我名下', onPress: () => offerModes(screen, rows, { type: 'self' }) },
      { text: '归团队', onPress: () => offerModes(screen, rows, { type: 'team', teamId }) },
    ]);
  } catch (error) {
    showingFailure('导入失败')(error);
  }
}
