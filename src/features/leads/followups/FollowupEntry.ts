import { todayKey } from '@/core/lib/dateKeys';
import { Watched } from '@/core/lib/Watched';
import { isOfflineMode } from '@/core/session/connectionMode';
import { trimmedText } from '@/records/base/fields';
import type { Lead, LeadFollowup } from '@/records/base/leadTypes';
import { timeOf } from '@/records/base/times';
import {
  addNetLeadFollowup,
  changeCachedCustomers,
  deleteLocalFollowupRecord,
  fetchNetLeadFollowups,
  generateFollowupId,
  markOutcallDirty,
  readLead,
  saveCachedFollowup,
  updateLocalOutcallCustomer,
  updateNetLeadFollowup,
} from '@/records/leads';
import { presentId } from '@/records/queue';
import { normalizeFollowupType } from '@/records/vocabulary/followupTypes';
import { showAlert } from '@/ui/dialogs';

import { leadEntryStatus } from '../rules/leadFields';
import { getFollowUpTagLib } from '../tags/tagLibrary';
import { serializeTags } from '../tags/tagText';
import { findLeadFollowup, serverIdOf } from './leadFollowups';

export interface FollowupForm {
  result: string;
  channel: string;
  note: string;
  nextAction: string;
  /** These three are missing until the lead is read or the user has chosen; the empty text is no status. */
  customerStatus?: string;
  entryStatus?: string;
  tags?: readonly string[];
}

interface EntryState {
  form: FollowupForm;
  lead: Lead | null;
  library: readonly string[];
  /** Of the follow-up to edit. */
  phase: 'loading' | 'ready' | 'missing';
  isSaving: boolean;
}

const NEW_FORM: FollowupForm = { result: '未联系', channel: '电话', note: '', nextAction: '' };
const STAMP_LENGTH = 50;
/** How far the backend's clock may be behind the phone's. */
const CLOCK_SLACK_MS = 5 * 60_000;

/** Unlike the list's reading, a text that is no JSON list is taken apart into its words. */
export function parseTags(value: unknown): string[] {
  const text = trimmedText(value);
  const members = Array.isArray(value) ? value : (jsonListIn(text) ?? text.split(/[、,，\s]+/));
  return members.map(trimmedText).filter(Boolean);
}

function jsonListIn(text: string): unknown[] | null {
  try {
    return text.startsWith('[') ? (JSON.parse(text) as unknown[]) : null;
  } catch {
    return null;
  }
}

/** One follow-up of a lead as it is written or changed, and what it changes in the lead. */
export class FollowupEntry extends Watched<EntryState> {
  private leadRead: Promise<void> = Promise.resolve();
  /** As far as it has come: a save after a failed one goes on with it. */
  private record: LeadFollowup | null = null;
  private formerText = '';
  /** A copy that was sent without an answer; the backend may have it. */
  private unanswered: { content: string; sentAt: number } | null = null;

  constructor(
    private readonly leadId: string,
    private readonly editId: string,
  ) {
    super({ form: NEW_FORM, lead: null, library: [], phase: editId ? 'loading' : 'ready', isSaving: false });
  }

  async open(): Promise<void> {
    this.leadRead = this.loadLead();
    const library = getFollowUpTagLib().then((tags) => this.change({ library: tags }));
    await Promise.all([this.leadRead, library, this.editId && this.loadFollowup()]);
  }

  readonly edit = (changes: Partial<FollowupForm>): void =>
    this.change({ form: { ...this.current().form, ...changes } });

  private async loadLead(): Promise<void> {
    const lead = this.leadId ? (await readLead(this.leadId).catch(() => null))?.lead : null;
    if (!lead) return;
    const stored = {
      customerStatus: lead.customer_status || '',
      entryStatus: leadEntryStatus(lead, ''),
      tags: parseTags(lead.follow_up_tag),
    };
    this.change({ lead, form: { ...stored, ...this.current().form } });
  }

  private async loadFollowup(): Promise<void> {
    try {
      const found = await findLeadFollowup(this.leadId, this.editId);
      if (!found) throw new Error(`no follow-up ${this.editId}`);
      this.record = found;
      this.formerText = trimmedText(found.content);
      this.edit({
        channel: found.visit_type ? normalizeFollowupType(found.visit_type) : NEW_FORM.channel,
        result: found.call_status || NEW_FORM.result,
        note: found.content || '',
        nextAction: found.next_action || '',
      });
      this.change({ phase: 'ready' });
    } catch (error) {
      console.error('加载跟进记录失败:', error);
      this.change({ phase: 'missing' });
      showAlert('错误', '加载跟进记录失败');
    }
  }

  /** Tells whether all of it is saved; why not, it says itself. */
  async handleSubmit(): Promise<boolean> {
    const { form, phase, isSaving } = this.current();
    if (phase !== 'ready' || isSaving) return false;
    if (!form.note.trim()) showAlert('提示', '请输入跟进内容');
    else if (!this.leadId) showAlert('保存失败', '缺少客户信息，请从客户详情页重新进入');
    else return this.save(form);
    return false;
  }

  private async save({ note, channel, result, nextAction }: FollowupForm): Promise<boolean> {
    this.change({ isSaving: true });
    try {
      await this.leadRead;
      const content = note.trim();
      const record: LeadFollowup = {
        ...(this.record ?? { id: generateFollowupId(), created_at: new Date().toISOString() }),
        customer_id: this.leadId,
        content,
        type: channel,
        visit_type: channel,
        call_status: result,
        next_action: nextAction.trim() || undefined,
      };
      this.record = record;
      if (!(await isOfflineMode())) record.server_id = (await this.copyToBackend(record)) || undefined;
      await saveCachedFollowup(record, { keepsTime: true });
      markOutcallDirty();
      if (this.editId) await deleteLocalFollowupRecord(record.id);
      await this.writeBack(record, content);
      return true;
    } catch (error) {
      console.error('[outcall-followup] 保存失败:', error);
      showAlert('错误', '操作失败，请重试');
      return false;
    } finally {
      this.change({ isSaving: false });
    }
  }

  /** Answers the id of the backend's copy, the empty text when none is known. Never fails. */
  private async copyToBackend(record: LeadFollowup): Promise<string> {
    const [content, result] = [record.content ?? '', record.call_status ?? ''];
    const copy = { type: record.type, title: result, content, visitResult: result };
    let serverId = serverIdOf(record);
    try {
      serverId ||= await this.findUnanswered();
      if (serverId) {
        await updateNetLeadFollowup(this.leadId, serverId, copy);
      } else {
        this.unanswered = { content, sentAt: Date.now() };
        serverId = await addNetLeadFollowup(this.leadId, copy);
      }
    } catch (error) {
      console.warn('[outcall-followup] 线索跟进网络同步失败（本地已保存）:', error);
    }
    return serverId;
  }

  private async findUnanswered(): Promise<string> {
    if (!this.unanswered) return '';
    const { content, sentAt } = this.unanswered;
    const isIt = (copy: LeadFollowup) =>
      copy.content === content && timeOf(copy.created_at) >= sentAt - CLOCK_SLACK_MS;
    return serverIdOf((await fetchNetLeadFollowups(this.leadId)).find(isIt));
  }

  private async writeBack({ created_at }: LeadFollowup, note: string): Promise<void> {
    const { lead, form } = this.current();
    const { customerStatus, entryStatus, tags } = form;
    // Mending an old follow-up must not put its text in the place of a later note.
    const isLastNote = !this.editId || (lead !== null && trimmedText(lead.last_note) === this.formerText);
    if (isLastNote) await stampCachedLead(this.leadId, note);
    const changes: Partial<Lead> = {
      ...(lead && { follow_up_tag: serializeTags(tags ?? []) }),
      ...(customerStatus && { customer_status: customerStatus }),
      ...(entryStatus && { entry_status: entryStatus, market_status: entryStatus }),
      ...(isLastNote && { last_note: note }),
      ...(!this.editId && { last_contact_time: created_at }),
    };
    if (Object.keys(changes).length === 0) return;
    await updateLocalOutcallCustomer(this.leadId, changes).catch((error: unknown) => {
      console.warn('[outcall-followup] 客户档案四项同步失败（跟进记录已保存）:', error);
      throw error;
    });
  }
}

function stampCachedLead(leadId: string, note: string): Promise<unknown> {
  const isIt = ({ id }: Lead) => presentId(String(id)) === presentId(leadId);
  const stamp = { last_followup_note: note.slice(0, STAMP_LENGTH), last_followup_at: todayKey() };
  return changeCachedCustomers((copies) =>
    copies.some(isIt) ? copies.map((copy) => (isIt(copy) ? { ...copy, ...stamp } : copy)) : copies,
  );
}
