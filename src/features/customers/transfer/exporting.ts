import { logDataExit } from '@/core/exchange/dataExitAudit';
import { checkDataioPermission } from '@/core/exchange/dataioPermission';
import { checkExport } from '@/core/exchange/exportCheck';
import { NO_SHARE_SHEET, shareNewFile } from '@/core/exchange/newFile';
import { type NewSheet, writeSpreadsheet, XLSX_TYPE } from '@/core/exchange/spreadsheet';
import { todayKey } from '@/core/lib/dateKeys';
import { isInWindow } from '@/core/lib/dayWindows';
import { reasonOf } from '@/core/lib/errors';
import { getAppMode } from '@/core/session/connectionMode';
import { SEARCHED } from '@/records/base/customerFields';
import { trimmedText } from '@/records/base/fields';
import { holdsNumber } from '@/records/base/phoneSearch';
import { forSpreadsheet } from '@/records/base/sealedText';
import type { Customer } from '@/records/base/types';
import { readAllVisitsCached, storedCustomers, visitDateOf } from '@/records/customers';
import { readLocalOutcallCustomers } from '@/records/leads';
import { storedRegionName } from '@/records/vocabulary/regionFilter';

import { addFigures } from '../list/cards/visitFigures';
import { latestActivityDay, visitTimeWindow } from '../list/filters/dateWindows';
import { CUSTOM_TIME, type CustomerFilter, UNCLASSIFIED } from '../list/filters/filter';
import { priceSearchValues } from '../list/filters/filterCustomers';
import { fullSheet, leadSheet, shortSheet, summarySheet } from './exportSheets';
import type { TransferAlerts } from './transferAlerts';

function hasKeyword(customer: Customer, keyword: string): boolean {
  const texts = SEARCHED.export.map((field) => trimmedText(customer[field]).toLowerCase());
  return (
    holdsNumber(customer.phone, keyword) ||
    [...texts, ...priceSearchValues(customer)].some((text) => text.includes(keyword.toLowerCase()))
  );
}

function isInTime(customer: Customer, filter: CustomerFilter): boolean {
  const day = latestActivityDay(customer);
  const window = visitTimeWindow(filter);
  return window ? isInWindow(day, window) : day !== '' && filter.time !== CUSTOM_TIME;
}

/**
 * Returns whether the export includes a customer. Simpler than the list's filter: only five fields count, and
 * a region doesn't include the places in it.
 */
export function matchesExportFilters(customer: Customer, filter: CustomerFilter): boolean {
  const { keyword, status, route, businessType, time } = filter;
  return (
    (!keyword || hasKeyword(customer, keyword)) &&
    (!status || customer.status === status) &&
    (!route || storedRegionName(trimmedText(customer.route)) === storedRegionName(route)) &&
    (!businessType || (customer.business_type || UNCLASSIFIED) === businessType) &&
    (!time || isInTime(customer, filter))
  );
}

/** Leaves out unfinished changes whose customer is exported, too. Importing both would create a duplicate. */
function withoutUnfinished(customers: readonly Customer[]): Customer[] {
  const ids = new Set(customers.map(({ id }) => id));
  return customers.filter(({ draft_of }) => !draft_of || !ids.has(draft_of));
}

/**
 * Returns the sheet with the leads; none if the user may not export them or they can't be read. The customers
 * are exported all the same.
 */
async function leadSheets(): Promise<NewSheet[]> {
  try {
    if ((await getAppMode()) === 'network' && !(await checkDataioPermission('leads', 'export')).allowed)
      return [];
    const leads = await readLocalOutcallCustomers();
    return leads.length > 0 ? [leadSheet(leads)] : [];
  } catch (error) {
    console.warn('[ExportAll] outcall customers failed:', error);
    return [];
  }
}

/** Exports the selected customers, or those that match the filter if none are selected. */
export async function exportAll(
  alert: TransferAlerts,
  selected: ReadonlySet<string>,
  filter: CustomerFilter,
): Promise<void> {
  const denial = await checkExport({ refusedTitle: '导出已关闭' });
  if (denial) return void alert.showError(denial.title, denial.body);
  try {
    const [stored, visits] = await Promise.all([
      storedCustomers.readAllCustomers({ unfinishedChanges: true }),
      readAllVisitsCached(),
    ]);
    const all = forSpreadsheet(stored);
    const figures = addFigures(all, visits);
    const isWanted = (customer: Customer) =>
      selected.size > 0 ? selected.has(customer.id) : matchesExportFilters(customer, filter);
    const customers = withoutUnfinished(all.filter(isWanted));
    if (customers.length === 0) return void alert.showError('导出失败', '没有符合条件的客户');
    for (const customer of customers) {
      const own = figures.get(customer.id);
      if (own) customer.last_visit_at = own.visited && visitDateOf(own.visited);
    }

    const content = await writeSpreadsheet([
      fullSheet(customers),
      summarySheet(customers),
      ...(await leadSheets()),
    ]);
    const name = `客户列表_${todayKey()}.xlsx`;
    void logDataExit({ module: '正式客户', kind: 'export', fileName: name, entity: 'customers_export' });
    const { isShared } = await shareNewFile({ name, content, type: XLSX_TYPE, title: '导出客户列表' });
    if (!isShared) void alert.showWarning(NO_SHARE_SHEET);
  } catch (error) {
    console.error('Export error:', error);
    void alert.showError('导出失败', reasonOf(error));
  }
}

/** Exports the selected customers, or all if none are selected, to one short sheet. */
export async function exportShortSheet(alert: TransferAlerts, selected: ReadonlySet<string>): Promise<void> {
  const denial = await checkExport({ refusedTitle: '无法简约导出', kind: 'jianyue' });
  if (denial) return void alert.showError(denial.title, denial.body);
  try {
    const all = await storedCustomers.readAllCustomers({ unfinishedChanges: true });
    const wanted = all.filter(({ id }) => selected.size === 0 || selected.has(id));
    const customers = forSpreadsheet(withoutUnfinished(wanted));
    const count = customers.length;
    if (count === 0) return void alert.showError('导出失败', '没有可导出的客户');

    const content = await writeSpreadsheet([shortSheet(customers)]);
    const name = `简约导出_${todayKey()}.xlsx`;
    const { isShared } = await shareNewFile({ name, content, type: XLSX_TYPE, title: '简约导出' });
    if (!isShared) return void alert.showWarning(NO_SHARE_SHEET);
    void logDataExit({
      module: '正式客户·简约导出',
      kind: 'export',
      count,
      fileName: name,
      entity: 'jianyue_export',
    });
    void alert.showSuccess('简约导出成功', `已导出 ${count} 条`);
  } catch (error) {
    console.error('Short sheet export error:', error);
    void alert.showError('简约导出失败', reasonOf(error));
  }
}
