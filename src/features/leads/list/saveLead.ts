import { reasonOf } from '@/core/lib/errors';
import { makeId } from '@/core/lib/ids';
import type { FilledForm } from '@/records/base/changes';
import type { Lead } from '@/records/base/leadTypes';
import { resolveOperatorName } from '@/records/base/operatorNames';
import { addLocalOutcallCustomer, type SavedLead, updateLocalOutcallCustomer } from '@/records/leads';
import { savedText } from '@/records/queue';
import { showAlert } from '@/ui/dialogs';

import { placeLead } from '../actions/placeLead';
import { changesIn, describeStatusChanges, type LeadForm, recordOf } from '../form/leadForm';
import { withPresentTags } from '../tags/presentTags';
import type { LeadList } from './LeadList';

async function update(list: LeadList, lead: Lead, changed: Partial<Lead>): Promise<SavedLead> {
  const changes = await withPresentTags(lead, changed);
  const saved = await updateLocalOutcallCustomer(lead.id, changes);
  if ('address' in changes) void placeLead(lead.id);
  list.merge(new Map([[lead.id, changes]]));
  const content = describeStatusChanges(lead, changed);
  if (content) await list.addToHistory({ ...lead, ...changes }, { type: '状态', content });
  return saved;
}

export const newLeadId = (): string => makeId('outcall', 7);

async function create(id: string, record: ReturnType<typeof recordOf>): Promise<SavedLead> {
  const now = new Date().toISOString();
  return addLocalOutcallCustomer({
    id,
    customer_name: record.name,
    ...record,
    created_by: await resolveOperatorName(),
    created_at: now,
    updated_at: now,
  });
}

/** Trims all texts, unlike the lead's own page, which stores them as typed. */
const trimmed = (form: LeadForm): LeadForm =>
  Object.fromEntries(
    Object.entries(form).map(([name, value]) => [name, typeof value === 'string' ? value.trim() : value]),
  ) as LeadForm;

/**
 * Saves the lead form; never fails, and returns whether it is saved. `edited` is the lead that the form was
 * last filled from, or null for a new one. Retries must use the same `newId`: the backend may have created the
 * lead although its answer was lost.
 */
export async function saveLead(
  list: LeadList,
  edited: Lead | null,
  { form, baseline }: FilledForm<LeadForm>,
  newId = newLeadId(),
): Promise<boolean> {
  const filled = { form: trimmed(form), baseline: trimmed(baseline) };
  const record = recordOf(filled.form);
  if (!record.name) {
    showAlert('提示', '请输入客户名称');
    return false;
  }
  let saved: SavedLead;
  try {
    saved = await (edited ? update(list, edited, changesIn(filled)) : create(newId, record));
  } catch (error) {
    console.error('[OutcallList] save error:', error);
    showAlert('保存失败', reasonOf(error, '请检查填写内容后重试'));
    return false;
  }
  void list.loadData();
  showAlert('成功', savedText(edited ? '已保存修改' : '线索客户已创建', saved));
  return true;
}
