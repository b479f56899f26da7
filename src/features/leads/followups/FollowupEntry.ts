import { delay } from '@/core/lib/async';
import { todayKey } from '@/core/lib/dateKeys';
import { Watched } from '@/core/lib/Watched';
import { changedFields, type FilledForm, refilled } from '@/records/base/changes';
import { trimmedText } from '@/records/base/fields';
import type { Lead, LeadFollowup } from '@/records/base/leadTypes';
import { isRefusal } from '@/records/base/requests';
import {
  changeCachedCustomers,
  deleteLocalFollowupRecord,
  generateFollowupId,
  readLead,
  saveLeadFollowup,
} from '@/records/leads';
import { presentId } from '@/records/queue';
import { isFollowupChannel, normalizeFollowupType } from '@/records/vocabulary/followupTypes';
import { showAlert } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

import { readAuthor } from '../history/author';
import { leadEntryStatus, leadName } from '../rules/nameAndStatus';
import { withPresentTags } from '../tags/presentTags';
import { getFollowUpTagLib } from '../tags/tagLibrary';
import { serializeTags } from '../tags/tagText';
import { findLeadFollowup } from './leadFollowups';

export interface FollowupForm {
  result: string;
  /** How the lead was contacted. A quick note has its own type here, and no result. */
  channel: string;
  note: string;
  nextAction: string;
  /** The lead's statuses and tags; undefined until loaded or chosen. An empty status means none. */
  customerStatus?: string;
  entryStatus?: string;
  tags?: readonly string[];
}

interface EntryState extends FilledForm<FollowupForm> {
  lead: Lead | null;
  library: readonly string[];
  /** Loading state of the follow-up to edit. */
  phase: 'loading' | 'ready' | 'missing';
  isSaving: boolean;
}

type SavedFollowup = Awaited<ReturnType<typeof saveLeadFollowup>>;

const NEW_FORM: FollowupForm = { result: '未联系', channel: '电话', note: '', nextAction: '' };
const STAMP_LENGTH = 50;
/** How long the form and a save wait for the lead to load. After that, the save leaves the tags unchanged. */
const LEAD_MS = 1000;

/** Reads tags. Unlike the lead list's `parseTags`, splits a text that isn't a JSON list into words. */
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

/** Form for adding or editing a lead's follow-up, which can also change the lead's statuses and tags. */
export class FollowupEntry extends Watched<EntryState> {
  private leadRead: Promise<void> = Promise.resolve();
  /** The follow-up to edit, or one whose save has failed: a retry keeps its ID, and so creates no duplicate. */
  private record: LeadFollowup | null = null;
  private formerText = '';

  constructor(
    private readonly leadId: string,
    private readonly editId: string,
  ) {
    const phase = editId ? 'loading' : 'ready';
    super({ form: NEW_FORM, baseline: NEW_FORM, lead: null, library: [], phase, isSaving: false });
  }

  async open(): Promise<void> {
    this.leadRead = this.loadLead();
    const library = getFollowUpTagLib().then((tags) => this.change({ library: tags }));
    await Promise.all([this.leadInTime(), library, this.editId && this.loadFollowup()]);
  }

  readonly edit = (changes: Partial<FollowupForm>): void =>
    this.change({ form: { ...this.current().form, ...changes } });

  /** Loads the lead. Can be called again for newer data; what the user has changed stays. */
  readonly loadLead = async (): Promise<void> => {
    const lead = this.leadId ? (await readLead(this.leadId).catch(() => null))?.lead : null;
    if (!lead) return;
    const stored = {
      customerStatus: lead.customer_status || '',
      entryStatus: leadEntryStatus(lead, ''),
      tags: parseTags(lead.follow_up_tag),
    };
    this.change({ ...refilled(this.current(), stored, [], ['tags']), lead });
  };

  private readonly leadInTime = (): Promise<void> => Promise.race([this.leadRead, delay(LEAD_MS)]);

  private async loadFollowup(): Promise<void> {
    try {
      const found = await findLeadFollowup(this.leadId, this.editId);
      if (!found) throw new Error(`no follow-up ${this.editId}`);
      this.record = found;
      this.formerText = trimmedText(found.content);
      const type = found.visit_type || found.type;
      const stored = {
        channel: type ? normalizeFollowupType(type) : NEW_FORM.channel,
        result: found.call_status || NEW_FORM.result,
        note: found.content || '',
        nextAction: found.next_action || '',
      };
      this.change({ ...refilled(this.current(), stored), phase: 'ready' });
    } catch (error) {
      console.error('加载跟进记录失败:', error);
      this.change({ phase: 'missing' });
      showAlert('错误', '加载跟进记录失败');
    }
  }

  get hasUnsavedText(): boolean {
    const { note, nextAction } = this.current().form;
    return note.trim() !== this.formerText || nextAction.trim() !== (this.record?.next_action ?? '');
  }

  /** Returns null if it isn't saved; the user has then been told why. */
  async handleSubmit(): Promise<SavedFollowup | null> {
    const { form, phase, isSaving } = this.current();
    if (phase !== 'ready' || isSaving) return null;
    if (!form.note.trim()) showAlert('提示', '请输入跟进内容');
    else if (!this.leadId) showAlert('保存失败', '缺少客户信息，请从客户详情页重新进入');
    else return this.save(form);
    return null;
  }

  private async save({ note, channel, result, nextAction }: FollowupForm): Promise<SavedFollowup | null> {
    this.change({ isSaving: true });
    try {
      await this.leadInTime();
      const content = note.trim();
      const record: LeadFollowup = {
        ...(this.record ?? (await newRecord())),
        customer_id: this.leadId,
        content,
        type: channel,
        visit_type: channel,
        ...(isFollowupChannel(channel) && { call_status: result }),
        next_action: nextAction.trim() || undefined,
      };
      this.record = record;
      const name = leadName(this.current().lead, '未命名');
      const changes = await this.leadChanges(record);
      const saved = await saveLeadFollowup(record, changes, name);
      if (this.editId) await deleteLocalFollowupRecord(record.id);
      if (this.isLastNote()) await stampCachedLead(this.leadId, content);
      // The follow-up is saved. Refused changes to the lead can be retried in the settings.
      this.change({ baseline: this.current().form });
      const [failure] = saved.failures;
      if (failure) showToast({ kind: 'error', title: '未能上传', text: `「${name}」：${failure.reason}` });
      return saved;
    } catch (error) {
      console.error('[outcall-followup] 保存失败:', error);
      showAlert('错误', isRefusal(error) ? error.message : '操作失败，请重试');
      return null;
    } finally {
      this.change({ isSaving: false });
    }
  }

  /** Returns whether this is the lead's latest note, which an edit of an older one must not overwrite. */
  private isLastNote(): boolean {
    const { lead } = this.current();
    return !this.editId || (lead !== null && trimmedText(lead.last_note) === this.formerText);
  }

  private async leadChanges({ created_at, content }: LeadFollowup): Promise<Partial<Lead>> {
    const { lead, form, baseline } = this.current();
    // If the lead wasn't loaded, leave its tags alone: the form's empty list would remove them.
    const written = ({ customerStatus, entryStatus, tags }: FollowupForm): Partial<Lead> => ({
      follow_up_tag: lead && tags ? serializeTags(tags) : undefined,
      customer_status: customerStatus || undefined,
      entry_status: entryStatus || undefined,
    });
    const chosen = changedFields(written(form), written(baseline));
    return {
      ...(lead ? await withPresentTags(lead, chosen) : chosen),
      ...(this.isLastNote() && content !== this.formerText && { last_note: content }),
      ...(!this.editId && { last_contact_time: created_at }),
    };
  }
}

const newRecord = async () => ({
  id: generateFollowupId(),
  created_at: new Date().toISOString(),
  ...(await readAuthor()),
});

function stampCachedLead(leadId: string, note: string): Promise<unknown> {
  const isIt = ({ id }: Lead) => presentId(String(id)) === presentId(leadId);
  const stamp = { last_followup_note: note.slice(0, STAMP_LENGTH), last_followup_at: todayKey() };
  return changeCachedCustomers((copies) =>
    copies.some(isIt) ? copies.map((copy) => (isIt(copy) ? { ...copy, ...stamp } : copy)) : copies,
  );
}
