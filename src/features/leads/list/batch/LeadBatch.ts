import { reasonOf } from '@/core/lib/errors';
import { hasEach, toggled, toggledAll } from '@/core/lib/selection';
import { Watched } from '@/core/lib/Watched';
import type { Lead } from '@/records/base/leadTypes';
import {
  deleteLocalOutcallCustomer,
  deleteLocalOutcallCustomers,
  type SavedLead,
  updateLocalOutcallCustomers,
} from '@/records/leads';
import { presentId, savedText } from '@/records/queue';
import { LEAD_CUSTOMER_STATUSES, LEAD_ENTRY_STATUSES } from '@/records/vocabulary/vocabularies';
import { type DialogButton, showAlert, showConfirm } from '@/ui/dialogs';

import { askToDeleteLead, quotedName } from '../../actions/onLead';
import type { LeadList } from '../LeadList';

export const BATCH_FIELDS = [
  { value: 'customer_status', label: '客户状态' },
  { value: 'entry_status', label: '入市状态' },
  { value: 'power_station', label: '供电所' },
  { value: 'industry_type', label: '行业类别' },
  { value: 'region', label: '所属地区' },
] as const;

export type BatchField = (typeof BATCH_FIELDS)[number]['value'];

const ONLY: Partial<Record<BatchField, readonly string[]>> = {
  customer_status: LEAD_CUSTOMER_STATUSES,
  entry_status: LEAD_ENTRY_STATUSES,
};

interface BatchState {
  batchMode: boolean;
  /** IDs of the selected leads on all pages, in the order of selection. */
  selected: ReadonlySet<string>;
  isDeleting: boolean;
}

const idsOf = (leads: readonly Lead[]) => leads.map(({ id }) => id);

export const areAllSelected = (selected: ReadonlySet<string>, leads: readonly Lead[]): boolean =>
  hasEach(selected, idsOf(leads));

function confirmBatchEdit(count: number, field: BatchField): Promise<boolean> {
  const label = BATCH_FIELDS.find(({ value }) => value === field)!.label;
  return new Promise((resolve) => {
    const refuse = () => resolve(false);
    const buttons: DialogButton[] = [
      { text: '取消', style: 'cancel', onPress: refuse },
      { text: '确定', style: 'destructive', onPress: () => resolve(true) },
    ];
    const question = `将修改 ${count} 条线索的「${label}」，无法撤销。`;
    showAlert('批量编辑', question, buttons, { onDismiss: refuse, onLost: refuse });
  });
}

/**
 * The selected leads of the list, and the actions for several leads. Also deletes single leads, so that only
 * one deletion runs at a time.
 */
export class LeadBatch extends Watched<BatchState> {
  constructor(private readonly list: LeadList) {
    super({ batchMode: false, selected: new Set(), isDeleting: false });
    list.subscribe(() => this.updateSelectedIds());
  }

  /** Keeps a lead selected when the backend has given it another ID. */
  private updateSelectedIds(): void {
    const ids = [...this.current().selected];
    const present = ids.map((id) => (presentId(id) === id ? id : (this.list.find(id)?.id ?? id)));
    if (present.some((id, place) => id !== ids[place])) this.change({ selected: new Set(present) });
  }

  readonly setMode = (batchMode: boolean): void => this.change({ batchMode, selected: new Set() });

  readonly toggle = ({ id }: Lead): void => this.change({ selected: toggled(this.current().selected, id) });

  readonly toggleAllPages = (): void => {
    const { matches } = this.list.current();
    const wanted = areAllSelected(this.current().selected, matches) ? [] : matches;
    this.change({ selected: new Set(idsOf(wanted)) });
  };

  readonly togglePage = (): void => {
    const { rows } = this.list.current();
    this.change({ selected: toggledAll(this.current().selected, idsOf(rows)) });
  };

  /** Returns the selected leads in the order in which they were loaded. */
  selectedLeads(): Lead[] {
    const { selected } = this.current();
    return this.list.current().leads.filter(({ id }) => selected.has(id));
  }

  /**
   * Asks the user, then writes one field of the selected leads, or of all matching leads if none is selected.
   * Returns whether all were saved.
   */
  async handleBatchEditLeads(field: BatchField | null, typed: string): Promise<boolean> {
    const value = typed.trim();
    if (!field || !value || ONLY[field]?.includes(value) === false) {
      showAlert('提示', '请选择字段并输入值');
      return false;
    }
    const { selected } = this.current();
    const ids = selected.size > 0 ? [...selected] : idsOf(this.list.current().matches);
    if (ids.length === 0) {
      showAlert('提示', '没有符合当前筛选条件的客户');
      return false;
    }
    if (!(await confirmBatchEdit(ids.length, field))) return false;
    const patch = { [field]: value };
    const saved = await updateLocalOutcallCustomers(new Map(ids.map((id) => [id, patch]))).catch(
      (error: unknown) => {
        console.error('[OutcallList] batch edit error:', error);
        return new Map<string, SavedLead>();
      },
    );
    const written = [...saved].filter(([, { refusal }]) => !refusal);
    const isDone = written.length === ids.length;
    if (isDone) this.setMode(false);
    this.list.merge(new Map(written.map(([id]) => [id, patch])));
    void this.list.loadData();
    const isWaiting = written.some(([, lead]) => lead.isWaiting);
    const message = savedText(`已更新 ${written.length} 条记录`, { isWaiting });
    showAlert(isDone ? '批量编辑成功' : '批量编辑失败', message);
    return isDone;
  }

  readonly handleDeleteLead = (lead: Lead): void => {
    const remove = async () => {
      await deleteLocalOutcallCustomer(lead.id);
      return { deleted: [lead.id], message: `${quotedName(lead)}已删除` };
    };
    askToDeleteLead(lead, () => void this.runDelete(remove));
  };

  readonly handleBatchDeleteLeads = (): void => {
    const ids = [...this.current().selected];
    if (ids.length === 0) return showAlert('提示', '请先勾选要删除的客户');
    const remove = async () => {
      const { deleted, skipped } = await deleteLocalOutcallCustomers(ids);
      this.change({ selected: new Set() });
      const rest = skipped > 0 ? `，${skipped} 个无权限或已删除` : '';
      return { deleted, message: `成功删除 ${deleted.length} 个客户${rest}` };
    };
    const question = `确定要删除选中的 ${ids.length} 个客户吗？\n删除后无法恢复，这些客户的跟进记录也会一并清除。`;
    const confirmed = () => void this.runDelete(remove);
    showConfirm('批量删除', question, confirmed, { confirmText: '删除', danger: true });
  };

  private async runDelete(remove: () => Promise<{ deleted: string[]; message: string }>): Promise<void> {
    if (this.current().isDeleting) return;
    this.change({ isDeleting: true });
    try {
      const { deleted, message } = await remove();
      this.list.forget(deleted);
      void this.list.loadData();
      showAlert('已删除', message);
    } catch (error) {
      console.error('[OutcallList] delete error:', error);
      showAlert('删除失败', reasonOf(error, '请稍后重试'));
    }
    this.change({ isDeleting: false });
  }
}
