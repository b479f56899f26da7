import { mapInPool, newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { getAppMode } from '@/core/session/connectionMode';
import { getLocalOutcallCustomer } from '@/records/leads';
import { showAlert } from '@/ui/dialogs';

import type { CompanyInfo } from '../companyInfo';
import { LOOKUPS_AT_ONCE, tryLookup } from '../companyLookup';
import { saveSearchRecord } from '../history/searchRecords';
import { leadFillFrom, showFilled, showFillFailed, showNothingToFill, writeFill } from '../leadFill';
import { choicesNamed, type LeadChoice, loadLeadChoices } from './leadChoices';

export const MOST_SELECTED = 5;

export interface BatchResultRow {
  customerId: string;
  customerName: string;
  loading: boolean;
  info?: CompanyInfo;
  /** Why there is no `info`. */
  error?: string;
}

export interface Progress {
  current: number;
  total: number;
}

interface BatchState {
  /** Null until loaded. */
  leads: LeadChoice[] | null;
  /** False when the backend hasn't answered: the list then contains the leads known to the phone. */
  isWhole: boolean;
  isLoading: boolean;
  filter: string;
  /** The leads that match the filter. */
  shown: LeadChoice[];
  selected: string[];
  /** Null while the result sheet is closed. */
  rows: BatchResultRow[] | null;
  /** Null while no lookup runs. */
  progress: Progress | null;
}

/** Looks up several selected leads at once. */
export class BatchSearch extends Watched<BatchState> {
  private readonly loads = newestLoad();

  constructor() {
    super({
      leads: null,
      isWhole: true,
      isLoading: true,
      filter: '',
      shown: [],
      selected: [],
      rows: null,
      progress: null,
    });
  }

  readonly load = async (): Promise<void> => {
    const isNewest = this.loads.start();
    this.change({ isLoading: true });
    const found = await loadLeadChoices().catch((error: unknown) => {
      console.error('[BatchCompanySearch] loadCustomers error:', error);
      return { choices: [], isWhole: false };
    });
    if (!isNewest()) return;
    const { leads: before, filter, selected } = this.current();
    const { isWhole } = found;
    // When nothing could be loaded, the previous list remains.
    const leads = !isWhole && found.choices.length === 0 ? (before ?? []) : found.choices;
    this.change({
      leads,
      isWhole,
      isLoading: false,
      shown: choicesNamed(leads, filter),
      // The user couldn't unselect a lead that is no longer in the list.
      selected: selected.filter((id) => leads.some(({ value }) => value === id)),
    });
  };

  readonly setFilter = (filter: string): void =>
    this.change({ filter, shown: choicesNamed(this.current().leads ?? [], filter) });

  readonly toggle = (id: string): void => {
    const { selected } = this.current();
    if (selected.includes(id)) this.change({ selected: selected.filter((other) => other !== id) });
    else if (selected.length < MOST_SELECTED) this.change({ selected: [...selected, id] });
  };

  readonly toggleAll = (): void => {
    const { shown, selected } = this.current();
    const first = shown.slice(0, MOST_SELECTED).map(({ value }) => value);
    this.change({ selected: selected.length === first.length ? [] : first });
  };

  /** Closes the result sheet. The lookups continue, and their results are still added to the history. */
  readonly closeResults = (): void => this.change({ rows: null });

  readonly run = async (): Promise<void> => {
    const { leads, selected, progress } = this.current();
    if (progress) return;
    if (selected.length === 0) return showAlert('提示', `请先勾选要查询的客户（最多 ${MOST_SELECTED} 个）`);
    const rows = (leads ?? [])
      .filter(({ value }) => selected.includes(value))
      .map(({ value, label }) => ({ customerId: value, customerName: label, loading: true }));
    const total = rows.length;
    let current = 0;
    this.change({ rows, progress: { current, total } });
    await mapInPool(rows, LOOKUPS_AT_ONCE, async (row, index) => {
      const finished = { ...row, loading: false, ...(await outcomeFor(row.customerName)) };
      this.change({
        rows: this.current().rows?.with(index, finished) ?? null,
        progress: { current: ++current, total },
      });
    });
    this.change({ progress: null });
  };

  readonly fill = async (leadId: string, info: CompanyInfo): Promise<void> => {
    const fill = leadFillFrom(info);
    if (fill.filled.length === 0) return showNothingToFill();
    try {
      // The lead may exist only as a cached copy. Offline, updating it would do nothing and report no error.
      if ((await getAppMode()) === 'offline' && !(await getLocalOutcallCustomer(leadId)))
        throw new Error(`no lead ${leadId}`);
      await writeFill(leadId, fill);
      showFilled(fill);
    } catch (error) {
      console.error('[BatchCompanySearch] fill error:', error);
      showFillFailed();
    }
  };
}

/** Looks up a company. It only counts as found when its record contains something for the lead. */
async function outcomeFor(name: string): Promise<Pick<BatchResultRow, 'info' | 'error'>> {
  const { info, error } = await tryLookup(name);
  if (!info) return { error };
  if (leadFillFrom(info).filled.length === 0) return { error: '未查询到工商信息' };
  saveSearchRecord(name, info).catch(() => undefined);
  return { info };
}
