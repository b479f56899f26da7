import { reasonOf } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import {
  batchFetchCompanyInfo,
  type CompanyInfo,
  fetchCompanyCandidates,
  leadFillFrom,
  saveSearchRecord,
  showFillFailed,
  showNothingToFill,
  writeFill,
} from '@/features/lookup';
import type { Lead } from '@/records/base/leadTypes';
import { readLeadList } from '@/records/leads';
import { showAlert } from '@/ui/dialogs';

import { leadName } from '../rules/nameAndStatus';

/** Maximum number of entries in the list, and of leads in one lookup. */
export const MOST_LOOKUPS = 5;

export interface LookupEntry {
  key: string;
  /** The name that was looked up. */
  name: string;
  /** ID of the lead that the entry was made from, if any. */
  customerId?: string;
  loading: boolean;
  checked: boolean;
  info?: CompanyInfo;
  error?: string;
}

type FoundEntry = LookupEntry & { info: CompanyInfo };

interface LookupState {
  /** Null until they are read. */
  leads: readonly Lead[] | null;
  /** The leads couldn't be loaded. */
  hasFailed: boolean;
  selected: readonly string[];
  entries: readonly LookupEntry[];
  isBusy: boolean;
  isFilling: boolean;
  /** Set while the user is asked which of several companies a name means. */
  choice: { entry: LookupEntry; candidates: readonly CompanyInfo[] } | null;
  /** Set while the user is asked which lead to fill with this entry. */
  waiting: FoundEntry | null;
}

export const tickedEntries = (entries: readonly LookupEntry[]): FoundEntry[] =>
  entries.filter((entry): entry is FoundEntry => entry.checked && !!entry.info);

export function leadsNamed(leads: readonly Lead[], search: string): readonly Lead[] {
  const wanted = search.trim().toLowerCase();
  return wanted ? leads.filter((lead) => leadName(lead).toLowerCase().includes(wanted)) : leads;
}

const remember = (name: string, info: CompanyInfo) => saveSearchRecord(name, info).catch(() => undefined);

/** Copies company data into a lead. Returns false if there is nothing to copy. */
async function fillLead(leadId: string, info: CompanyInfo): Promise<boolean> {
  const fill = leadFillFrom(info);
  if (fill.filled.length > 0) await writeFill(leadId, fill);
  return fill.filled.length > 0;
}

/** Looks up a few companies, by name or for chosen leads, and copies their data into leads. */
export class CompanySearch extends Watched<LookupState> {
  private made = 0;

  constructor() {
    super({
      leads: null,
      hasFailed: false,
      selected: [],
      entries: [],
      isBusy: false,
      isFilling: false,
      choice: null,
      waiting: null,
    });
  }

  readonly loadLeads = async (): Promise<void> => {
    this.change({ hasFailed: false });
    await readLeadList().then(
      ({ leads }) => this.change({ leads }),
      () => this.change({ hasFailed: true }),
    );
  };

  readonly select = (selected: readonly string[]): void => {
    if (selected.length > MOST_LOOKUPS) showAlert('提示', `最多选择 ${MOST_LOOKUPS} 个客户`);
    else this.change({ selected });
  };

  readonly toggle = ({ key, checked }: LookupEntry): void => this.update(key, { checked: !checked });

  readonly remove = ({ key }: LookupEntry): void =>
    this.change({ entries: this.current().entries.filter((entry) => entry.key !== key) });

  readonly clear = (): void => this.change({ entries: [] });

  readonly closeSheets = (): void => this.change({ choice: null, waiting: null });

  /** Looks up one company. Calls `onTaken` as soon as the name has an entry in the list. */
  async lookUpName(text: string, onTaken?: () => void): Promise<void> {
    const name = text.trim();
    const { entries } = this.current();
    if (!name) return showAlert('提示', '请输入公司名称');
    if (entries.length >= MOST_LOOKUPS) {
      return showAlert('提示', `最多同时查询 ${MOST_LOOKUPS} 条，请先移除或取消勾选`);
    }
    const entry = this.newEntry(name);
    this.change({ entries: [...entries, entry], isBusy: true });
    onTaken?.();
    try {
      const { candidates } = await fetchCompanyCandidates(name);
      const [first] = candidates;
      this.update(entry.key, { loading: false, error: first ? undefined : '未查询到结果，请确认企业名称' });
      if (first && candidates.length === 1) await this.take(entry, first);
      else if (first && this.holds(entry)) this.change({ choice: { entry, candidates } });
    } catch (error) {
      this.update(entry.key, { loading: false, error: reasonOf(error, '查询失败') });
    }
    this.change({ isBusy: false });
  }

  readonly chooseCandidate = async (info: CompanyInfo): Promise<void> => {
    const { choice } = this.current();
    this.change({ choice: null });
    if (choice) await this.take(choice.entry, info);
  };

  /** Looks up the selected leads. Their entries replace all others. */
  readonly lookUpLeads = async (): Promise<void> => {
    const { leads, selected } = this.current();
    if (selected.length === 0) return showAlert('提示', '请先选择客户');
    const entries = (leads ?? [])
      .filter(({ id }) => selected.includes(String(id)))
      .map((lead) => ({ ...this.newEntry(leadName(lead).trim()), customerId: String(lead.id) }));
    this.change({ entries, isBusy: true });
    try {
      const results = await batchFetchCompanyInfo(entries.map(({ name }) => name));
      entries.forEach(({ key }, at) => {
        const { info, error } = results[at] ?? {};
        this.update(key, {
          loading: false,
          info,
          error: info ? undefined : error || '未查询到工商信息',
          ...(info?.isGuess && { checked: false }),
        });
      });
      for (const { name, info } of results) if (info) await remember(name, info);
    } catch (error) {
      for (const { key } of entries) this.update(key, { loading: false, error: reasonOf(error, '查询失败') });
    }
    this.change({ isBusy: false });
  };

  /** Fills the leads of the ticked entries. First asks for the lead of each entry made by name. */
  readonly fillTicked = async (): Promise<void> => {
    const ticked = tickedEntries(this.current().entries);
    if (ticked.length === 0) return showAlert('提示', '请至少勾选一条查询成功的记录');
    if (this.askForNextLead()) return;
    await this.filling(async () => {
      let count = 0;
      for (const { customerId = '', info } of ticked) if (await fillLead(customerId, info)) count++;
      showAlert('填写完成', `已更新 ${count} 位客户（地址 / 法人 / 手机号，其余业务信息保持原样）`);
      this.change({ entries: this.current().entries.map((entry) => ({ ...entry, checked: false })) });
    });
  };

  readonly chooseLead = async (leadId: string): Promise<void> => {
    const { waiting } = this.current();
    if (!waiting) return;
    this.change({ waiting: null });
    await this.filling(async () => {
      if (await fillLead(leadId, waiting.info)) showAlert('填写成功', '已更新地址 / 法人 / 手机号');
      else showNothingToFill();
      this.update(waiting.key, { checked: false });
      this.askForNextLead();
    });
  };

  private askForNextLead(): boolean {
    const waiting = tickedEntries(this.current().entries).find(({ customerId }) => !customerId);
    if (waiting) this.change({ waiting });
    return !!waiting;
  }

  private async filling(work: () => Promise<void>): Promise<void> {
    this.change({ isFilling: true });
    await work().catch(showFillFailed);
    this.change({ isFilling: false });
  }

  private newEntry(name: string): LookupEntry {
    return { key: String(++this.made), name, loading: true, checked: true };
  }

  private holds({ key }: LookupEntry): boolean {
    return this.current().entries.some((entry) => entry.key === key);
  }

  private take({ key, name }: LookupEntry, info: CompanyInfo): Promise<unknown> {
    this.update(key, { info });
    return remember(name, info);
  }

  /** Updates an entry, unless it has been removed. */
  private update(key: string, changes: Partial<LookupEntry>): void {
    const entries = this.current().entries.map((entry) =>
      entry.key === key ? { ...entry, ...changes } : entry,
    );
    this.change({ entries });
  }
}
