import { logDataExit } from '@/core/exchange/dataExitAudit';
import { todayKey } from '@/core/lib/dateKeys';
import { failureMessage } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import { showAlert } from '@/ui/dialogs';

import type { LeadList } from '../list/LeadList';
import { leadTransferRefusal } from '../rules/dataRights';
import { importCustomersFrontend } from './reader';
import { storeRecords, type Visibility } from './storeRecords';
import { downloadTemplateFrontend, exportCustomersFrontend } from './workbooks';

type Direction = 'import' | 'export';

interface TransferState {
  busy: Direction | null;
  /** What this user has no permission for. */
  denied: Partial<Record<Direction, boolean>>;
}

const PROBLEMS_SHOWN = 6;

function whyNothing(errors: readonly string[]): string {
  if (errors.length === 0)
    return '文件里没有读到有效数据行。请先点「导入模板」下载模板，按模板填写后再导入。';
  const more = errors.length > PROBLEMS_SHOWN ? [`…等共 ${errors.length} 条问题`] : [];
  return [...errors.slice(0, PROBLEMS_SHOWN), ...more].join('\n');
}

/** Exports the list's leads to a spreadsheet, and imports leads from one. Reports the result in a message. */
export class LeadTransfer extends Watched<TransferState> {
  constructor(private readonly list: LeadList) {
    super({ busy: null, denied: {} });
  }

  private async refusalOf(direction: Direction): Promise<string | null> {
    const refusal = await leadTransferRefusal(direction);
    this.change({ denied: { ...this.current().denied, [direction]: refusal !== null } });
    return refusal;
  }

  readonly askPermissions = (): Promise<unknown> =>
    Promise.allSettled([this.refusalOf('import'), this.refusalOf('export')]);

  readonly handleTemplate = (): Promise<void> =>
    downloadTemplateFrontend().catch(() => showAlert('提示', '模板下载失败，请稍后重试'));

  readonly handleLeadImport = (visibility: Visibility): Promise<void> =>
    this.run('import', ['导入失败', '请检查文件格式，或先下载「导入模板」按格式填写'], async () => {
      const refusal = await this.refusalOf('import');
      if (refusal !== null) return showAlert('无法导入', refusal);
      const { customers, errors } = await importCustomersFrontend();
      if (customers.length === 0) return showAlert('导入失败', whyNothing(errors));
      // A failed import may have written some leads, so the list is reloaded in any case.
      const { added, filled, unchanged } = await storeRecords(customers, visibility).finally(
        this.list.loadData,
      );
      const lines = [
        `新增 ${added} 条线索客户数据`,
        filled > 0 && `${filled} 条同名客户已补填空缺字段（备注/跟进/标签/客户状态未改动）`,
        unchanged > 0 && `${unchanged} 条同名且无新增信息，已跳过`,
        errors.length > 0 && `跳过 ${errors.length} 行（缺少客户名称）`,
      ];
      showAlert('导入成功', lines.filter(Boolean).join('\n'));
    });

  readonly handleLeadExport = (): Promise<void> =>
    this.run('export', ['导出失败', '请稍后重试'], async () => {
      const { leads } = this.list.current();
      if (leads.length === 0) return showAlert('提示', '暂无数据可导出');
      const refusal = await this.refusalOf('export');
      if (refusal !== null) return showAlert('无法导出', refusal);
      const fileName = `线索客户_${todayKey()}.xlsx`;
      await exportCustomersFrontend(leads, fileName);
      await logDataExit({
        module: '线索客户',
        kind: 'export',
        count: leads.length,
        fileName,
        entity: 'leads_export',
      });
      showAlert('导出成功', `成功导出 ${leads.length} 条线索客户数据`);
    });

  private async run(
    direction: Direction,
    failure: [string, string],
    work: () => Promise<void>,
  ): Promise<void> {
    if (this.current().busy) return;
    this.change({ busy: direction });
    try {
      await work();
    } catch (error) {
      console.error(`[OutcallList] ${direction} error:`, error);
      const [title, message] = failure;
      showAlert(title, failureMessage(error, message));
    }
    this.change({ busy: null });
  }
}
