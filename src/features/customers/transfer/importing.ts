import { checkDataioPermission } from '@/core/exchange/dataioPermission';
import { NO_SHARE_SHEET, shareNewFile } from '@/core/exchange/newFile';
import { encodingAdvice, SpreadsheetRefusal, XLSX_TYPE } from '@/core/exchange/spreadsheet';
import { reasonOf } from '@/core/lib/errors';
import { getAppModeOr } from '@/core/session/connectionMode';
import { pickDocuments } from '@/platform/documentPicker';
import { deletePickedCopies, readPicked } from '@/platform/documentPicker/pickedCopy';
import { isPlaceholderOperatorName, resolveOperatorName } from '@/records/base/operatorNames';
import { isUnanswered } from '@/records/base/requests';
import {
  addLocalCustomers,
  compareWithKnown,
  type ImportOwner,
  importList,
  type ListKind,
  patchCustomersOnPhone,
  readAllCustomers,
  readListedLines,
  rememberImportedLines,
} from '@/records/customers';

import {
  type FileRow,
  ImportRefusal,
  kindOfFile,
  MissingNameColumnError,
  readImportFile,
} from './importFile';
import { TEMPLATE_TITLES } from './importRows';
import type { TransferAlerts } from './transferAlerts';

export interface CustomerImportResult {
  successCount: number;
  errorCount: number;
  errors: readonly string[];
  /** Why nothing was imported, if no single row is the cause. */
  reason?: string;
  /** The backend hasn't answered, so the customers may have been imported. */
  isInDoubt?: boolean;
  /** Existing customers that the import added information to. */
  completedCount?: number;
  /** Customers left out because they already exist. */
  skippedCount?: number;
  /** Existing customers for whom the file has another name, phone number, address or meter. */
  differing?: readonly string[];
  /** Texts of the status column that aren't a known status, one per row. */
  unknownStatuses?: readonly string[];
  /** Lines of the file that were left out because they name no customer. */
  unnamedCount?: number;
  /** Columns of the file that were left out. */
  unread?: readonly string[];
  /** Sheets of the file that were left out: only the first is read. */
  unreadSheets?: readonly string[];
}

interface ImportScreen {
  alert: TransferAlerts;
  /** The name under which the user is signed in, where the screen knows one. */
  userName?: string;
  askImportOwner(): Promise<ImportOwner | null>;
  /** Shows a progress overlay and resolves when it is drawn. */
  cover(): Promise<void>;
  reload(): void;
}

const FILE_TYPES = [
  XLSX_TYPE,
  'application/vnd.ms-excel',
  'application/json',
  'text/csv',
  'text/comma-separated-values',
  'application/octet-stream',
  '*/*',
];

export async function downloadTemplate(alert: TransferAlerts): Promise<void> {
  try {
    // The byte-order mark tells spreadsheet programs the encoding.
    const content = `\uFEFF${TEMPLATE_TITLES.join(',')}\n`;
    const file = { name: '客户导入模板.csv', content, type: 'text/csv', title: '客户导入模板' };
    if (!(await shareNewFile(file)).isShared) void alert.showWarning(NO_SHARE_SHEET);
  } catch (error) {
    console.error('Download template error:', error);
    void alert.showError('模板下载失败', reasonOf(error));
  }
}

/** Lets the user pick a file and imports it. Returns null if the user cancels or isn't allowed to import. */
export async function importCustomers(screen: ImportScreen): Promise<CustomerImportResult | null> {
  const isNetwork = (await getAppModeOr('network')) === 'network';
  const permission = isNetwork ? await checkDataioPermission('customers', 'import') : null;
  if (permission && !permission.allowed) {
    void screen.alert.showError('无法导入', permission.msg || '请联系管理员开通导入权限');
    return null;
  }
  try {
    const [file] = await pickDocuments({ types: FILE_TYPES });
    if (!file) return null;
    const owner = isNetwork ? await screen.askImportOwner() : null;
    if (isNetwork && !owner) {
      await deletePickedCopies(file);
      return null;
    }
    await screen.cover();

    const name = await resolveOperatorName(screen.userName);
    const operator = isPlaceholderOperatorName(name) ? '' : name;
    const { rows, listKind, ...leftOut } = await readImportFile(
      await readPicked(file),
      kindOfFile(file.name),
      operator,
    );
    const result = await (owner ? sendRows(rows, listKind, owner) : storeRows(rows, listKind));
    screen.reload();
    return result.errorCount === 0 || result.successCount > 0 ? { ...result, ...leftOut } : result;
  } catch (error) {
    console.error('Import error:', error);
    if (error instanceof MissingNameColumnError)
      return { successCount: 0, errorCount: 0, errors: [], reason: '没有找到客户名称所在的列' };
    return { successCount: 0, errorCount: 1, errors: [`导入失败，请检查文件格式${reasonBehind(error)}`] };
  }
}

/** Returns the error's message in brackets if it was written for the user. */
function reasonBehind(error: unknown): string {
  const isOwn = error instanceof ImportRefusal || error instanceof SpreadsheetRefusal;
  return encodingAdvice(error) || (isOwn ? `（${error.message}）` : '');
}

const unknownStatusesOf = (rows: readonly FileRow[]): string[] =>
  rows.map(({ unknownStatus }) => unknownStatus).filter(Boolean);

/** Stores all new customers in a single write, so that either all or none are added. */
async function storeRows(rows: readonly FileRow[], kind: ListKind): Promise<CustomerImportResult> {
  try {
    const [customers, listed] = [await readAllCustomers(), await readListedLines()];
    const { added, completed, differing } = compareWithKnown(rows, customers, kind, listed);
    if (completed.size > 0) await patchCustomersOnPhone(completed);
    if (added.length > 0) await addLocalCustomers(added.map(({ row }) => row));
    await rememberImportedLines(
      rows.map(({ row }) => row),
      kind,
    );
    return {
      successCount: added.length,
      completedCount: completed.size,
      skippedCount: rows.length - added.length - completed.size,
      differing,
      errorCount: 0,
      errors: [],
      unknownStatuses: unknownStatusesOf(added),
    };
  } catch (error) {
    console.error('Import error:', error);
    return {
      successCount: 0,
      errorCount: rows.length,
      errors: rows.map(({ label }) => `导入失败: ${label}`),
    };
  }
}

async function sendRows(
  rows: readonly FileRow[],
  kind: ListKind,
  owner: ImportOwner,
): Promise<CustomerImportResult> {
  try {
    const customers = rows.map(({ row }) => row);
    const answer = await importList(customers, owner, kind);
    const { imported, skipped, failed, differing, added } = answer;
    const newRows = rows.filter(({ row }) => added.has(row));
    return {
      successCount: imported,
      skippedCount: skipped,
      differing,
      errorCount: failed.length,
      errors: failed,
      unknownStatuses: imported > 0 ? unknownStatusesOf(newRows) : [],
    };
  } catch (error) {
    if (isUnanswered(error)) return { successCount: 0, errorCount: 0, errors: [], isInDoubt: true };
    return { successCount: 0, errorCount: rows.length, errors: [reasonOf(error, '批量导入失败')] };
  }
}
