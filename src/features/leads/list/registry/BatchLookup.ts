import { newestLoad } from '@/core/lib/async';
import { reasonOf } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import { type CompanyInfo, fetchCompanyInfo, showFillFailed, writeFill } from '@/features/lookup';
import type { Lead } from '@/records/base/leadTypes';
import { showAlert } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

import { leadName } from '../../rules/nameAndStatus';
import type { LeadList } from '../LeadList';
import { fillOf } from './LeadLookup';

export interface BatchLookupRow {
  customer: Lead;
  info: CompanyInfo | null;
  error?: string;
  checked: boolean;
}

interface BatchLookupState {
  /** The results so far. The dialog is open while there are any. */
  rows: readonly BatchLookupRow[];
  /** Number of leads to look up. */
  total: number;
  work: 'lookup' | 'fill' | null;
}

async function lookUp(customer: Lead): Promise<BatchLookupRow> {
  const query = leadName(customer).trim();
  if (!query) return { customer, info: null, error: '客户无名称，无法查询', checked: false };
  try {
    const info = await fetchCompanyInfo(query);
    const isUsable = Boolean(info.registeredAddress || info.legalRepresentative || info.contactPhone);
    // Leads are often named by their shop sign, which may fit several companies: the user confirms a guess.
    const checked = isUsable && !info.isGuess;
    return { customer, info, checked, error: isUsable ? undefined : '未查到可用信息' };
  } catch (error) {
    return { customer, info: null, error: reasonOf(error, '查询失败'), checked: false };
  }
}

export const tickedResults = (rows: readonly BatchLookupRow[]) =>
  rows.flatMap(({ customer, info, checked }) => (checked && info ? [{ id: customer.id, info }] : []));

/** Looks up the companies of several leads, one after the other. The user ticks the results to save. */
export class BatchLookup extends Watched<BatchLookupState> {
  private readonly runs = newestLoad();

  constructor(private readonly list: LeadList) {
    super({ rows: [], total: 0, work: null });
  }

  async handleBatchCompanyLookup(targets: readonly Lead[]): Promise<void> {
    if (targets.length === 0) return showAlert('提示', '请先勾选要查询的客户');
    const isNewest = this.runs.start();
    const waiting = targets.map((customer) => ({ customer, info: null, checked: true }));
    this.change({ rows: waiting, total: targets.length, work: 'lookup' });
    for (const [place, target] of targets.entries()) {
      const row = await lookUp(target);
      if (!isNewest()) return;
      // The user may have ticked earlier rows meanwhile.
      this.change({ rows: [...(place === 0 ? [] : this.current().rows), row] });
    }
    this.change({ work: null });
  }

  readonly toggle = (row: BatchLookupRow): void => {
    if (!row.info) return;
    this.change({
      rows: this.current().rows.map((one) => (one === row ? { ...row, checked: !row.checked } : one)),
    });
  };

  readonly close = (): void => {
    this.runs.stop();
    this.change({ rows: [], work: null });
  };

  readonly handleBatchFill = async (): Promise<void> => {
    const ticked = tickedResults(this.current().rows);
    if (ticked.length === 0)
      return showToast({ kind: 'info', title: '无可填信息', text: '没有勾选到可用的查询结果' });
    this.change({ work: 'fill' });
    const written = new Map<string, Partial<Lead>>();
    const failed = new Set<string>();
    for (const { id, info } of ticked) {
      const fill = fillOf(info);
      if (fill.filled.length === 0) continue;
      try {
        await writeFill(id, fill);
        written.set(id, fill.changes);
      } catch (error) {
        console.error('[OutcallList] batch fill error:', error);
        failed.add(id);
      }
    }
    this.list.merge(written);
    void this.list.loadData();
    if (failed.size > 0) {
      const rows = this.current().rows.map((row) => ({ ...row, checked: failed.has(row.customer.id) }));
      this.change({ rows, work: null });
      return showFillFailed();
    }
    this.close();
    const text = `成功更新 ${written.size} 家客户（仅补地址/法人/手机号）`;
    showToast({ kind: 'success', title: '填写完成', text });
  };
}
