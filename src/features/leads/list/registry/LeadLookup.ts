import { newestLoad } from '@/core/lib/async';
import { reasonOf } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import {
  type CompanyInfo,
  fetchCompanyInfo,
  type LeadFill,
  leadFillFrom,
  showFilled,
  showFillFailed,
  showNothingToFill,
  writeFill,
} from '@/features/lookup';
import type { Lead } from '@/records/base/leadTypes';

import { leadName } from '../../rules/nameAndStatus';
import type { LeadList } from '../LeadList';
import { pickPrimaryPhone } from './phoneExtraction';

export const fillOf = (info: CompanyInfo): LeadFill =>
  leadFillFrom(info, pickPrimaryPhone(info.contactPhone));

interface LookupState {
  /** The lead to look up; null while the dialog is closed. */
  lead: Lead | null;
  info: CompanyInfo | null;
  isBusy: boolean;
  /** Tells the user why there is no result. */
  message: string;
}

const NO_ANSWER = { info: null, isBusy: false, message: '' };

/** One lead's company in the business registry. Only the lookup started last counts. */
export class LeadLookup extends Watched<LookupState> {
  private readonly lookups = newestLoad();

  constructor(private readonly list: LeadList) {
    super({ lead: null, ...NO_ANSWER });
  }

  readonly handleCompanySearch = (lead: Lead): void => {
    this.lookups.stop();
    const query = leadName(lead).trim();
    const message = query ? '' : '该客户还没有名称，无法自动查询。可在下方输入企业全称后点查询。';
    this.change({ ...NO_ANSWER, lead, message });
    if (query) void this.runCompanyLookup(query);
  };

  readonly close = (): void => {
    this.lookups.stop();
    this.change({ lead: null, ...NO_ANSWER });
  };

  readonly runCompanyLookup = async (text: string): Promise<void> => {
    const isNewest = this.lookups.start();
    if (!text.trim()) return this.change({ ...NO_ANSWER, message: '请输入企业名称后再查询' });
    this.change({ ...NO_ANSWER, isBusy: true });
    const answer = await fetchCompanyInfo(text.trim()).then(
      (info) => ({ info }),
      (error: unknown) => ({ message: reasonOf(error, '查询失败，请检查网络或 API 密钥配置后重试') }),
    );
    if (isNewest()) this.change({ ...NO_ANSWER, ...answer });
  };

  readonly handleFillCompanyInfo = async (): Promise<void> => {
    const { lead, info } = this.current();
    if (!lead || !info) return;
    const fill = fillOf(info);
    if (fill.filled.length === 0) return showNothingToFill();
    try {
      await writeFill(lead.id, fill);
    } catch (error) {
      console.error('[OutcallList] fill company info error:', error);
      return showFillFailed();
    }
    this.list.merge(new Map([[lead.id, fill.changes]]));
    void this.list.loadData();
    if (this.current().lead === lead) this.close();
    showFilled(fill);
  };
}
