import { delay, withTimeout } from '@/core/lib/async';
import { toLocalDateKey } from '@/core/lib/dateKeys';
import { reasonOf } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import { copyText } from '@/platform/clipboard';
import { SealedTextError } from '@/records/base/sealedText';
import type { Customer } from '@/records/base/types';
import { getLocalCustomers } from '@/records/customers';
import { checkCustomerDuplicate, type DuplicateCheckResult } from '@/records/duplicates/duplicateCheck';
import { formatDuplicateMessage } from '@/records/duplicates/duplicateMessage';
import { resolvePhotoUri } from '@/records/photos';
import { showAlert } from '@/ui/dialogs';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

import { askToLeave } from './askToLeave';
import { type CustomerForm, newCustomerForm } from './customerFormState';
import { FormFields } from './FormFields';
import { detectRegionFromAddress, suggestedFields } from './formRules';
import {
  type EditedCustomer,
  type FormOrigin,
  loadConvertSource,
  loadCustomerData,
  type OpenedCustomer,
} from './openForm';
import type { FormChange } from './saving/changes';
import { namesIn, openableCustomer, sameCustomers } from './saving/duplicates';
import { getOperator } from './saving/operator';
import { saveCustomerForm, type SaveResult } from './saving/saveCustomer';
import { saveCustomerFormDraft } from './saving/saveDraft';
import { fieldOf, validateCustomerForm } from './saving/validation';

/** What the form can be opened with: texts, but for the capture time. */
export interface FormParams {
  /** The customer or draft to edit. */
  editId: string;
  /** The telephone lead that becomes a customer. */
  convertFrom: string;
  /** "true": the photo and its place start the form. */
  fromPhoto: string;
  photoUri: string;
  /** The phone's copy of the photo. */
  photoFallbackUri: string;
  latitude: string;
  longitude: string;
  address: string;
  /** Bound to the customer once that is saved. */
  photoRecordId: string;
  photoCaptureDate: string | number;
}

/** What the session needs of the screen that it belongs to. */
export interface FormScreen {
  alert: AlertOperations;
  open(path: string, params?: object): void;
  back(): void;
  /** Brings a field into sight. */
  reveal(field: keyof CustomerForm): void;
  /** Whether the user still sees the form. */
  isShown(): boolean;
}

/** *missing*: the customer to edit could not be read, and must not be written over. */
export type FormPhase = 'loading' | 'missing' | 'ready' | 'saving' | 'drafting' | 'saved';

/** Looking for duplicates does not hold a save up for longer than this. */
const CHECK_MS = 10_000;
/** The closing message is seen for a moment before the form goes. */
const LEAVE_AFTER_MS = 1000;

const isFilled = ({ shopSignName, companyName, contactName, phone }: CustomerForm): boolean =>
  [shopSignName, companyName, contactName, phone].some((text) => text.trim() !== '');

/** One opened customer form, from the loading to the save: one work at a time, and none after a save. */
export class FormSession extends Watched<{ phase: FormPhase }> {
  readonly fields: FormFields;
  private edited: EditedCustomer | null = null;
  private origin: FormOrigin;
  /** The screen was taken away while something was in work. */
  private isTaken = false;

  constructor(
    private readonly params: Partial<FormParams>,
    private readonly screen: FormScreen,
  ) {
    super({ phase: params.editId || params.convertFrom ? 'loading' : 'ready' });
    this.fields = new FormFields(startOf(params));
    this.origin = { photoRecordId: params.photoRecordId };
  }

  private get phase(): FormPhase {
    return this.current().phase;
  }

  readonly load = async (): Promise<void> => {
    const { editId, convertFrom } = this.params;
    if (!editId && !convertFrom) return;
    this.change({ phase: 'loading' });
    const failure = editId ? await this.loadCustomer(editId) : await this.loadLead(convertFrom!);
    this.change({ phase: failure && editId ? 'missing' : 'ready' });
    if (failure && this.screen.isShown()) void this.screen.alert.showError('错误', failure);
  };

  /** Something newer may have come for the open form: it fills what the user has left alone. */
  readonly refresh = async (): Promise<void> => {
    const { editId } = this.params;
    const opened = editId && this.phase === 'ready' ? await loadCustomerData(editId) : null;
    if (opened && this.phase === 'ready') this.fill(opened);
  };

  /** Answers why it could not be loaded. */
  private async loadCustomer(id: string): Promise<string | null> {
    try {
      const opened = await loadCustomerData(id);
      if (!opened) return '未找到该客户数据';
      this.fill(opened);
      return null;
    } catch (error) {
      console.error('加载客户数据失败:', error);
      return '加载客户数据失败';
    }
  }

  private async loadLead(id: string): Promise<string | null> {
    try {
      const form = await loadConvertSource(id);
      if (!form) return '未找到该线索客户数据';
      this.origin.leadId = id;
      this.fields.fill(form);
      return null;
    } catch (error) {
      console.error('[ConvertFrom] load error:', error);
      return '加载线索数据失败';
    }
  }

  private fill({ form, edited, origin }: OpenedCustomer): void {
    const { fields } = this;
    // A note that was added to the former visits still stands behind those.
    const history = 'content' in fields.entered ? this.edited?.history : undefined;
    this.edited = { ...edited, history: history ?? edited.history };
    this.origin = origin;
    fields.fill(form);
    if (!edited.isDraft) fields.suggest(suggestedFields(fields.current(), fields.untouched.status));
  }

  /** Whether the form holds something of the user's that is stored nowhere. */
  private get isUnsaved(): boolean {
    const { fields, phase } = this;
    return phase !== 'saved' && Object.keys(fields.entered).length > 0 && isFilled(fields.current());
  }

  /** In this form, or in the draft of a new customer that it goes on with. */
  private get isPhoneTyped(): boolean {
    const { fields, edited, origin } = this;
    return 'phone' in fields.entered || (edited?.isNew === true && !origin.leadId);
  }

  private get formChange(): FormChange {
    const { fields, edited } = this;
    return { form: fields.current(), untouched: fields.untouched, edited };
  }

  /** Leaves the form, after a question when something would be lost. */
  readonly leave = async (): Promise<void> => {
    const { alert, back } = this.screen;
    if (!this.isUnsaved || (await askToLeave(alert))) back();
  };

  /** Something else takes the screen's place, as at the end of a session: what was typed waits as a draft. */
  readonly keep = async (): Promise<void> => {
    this.isTaken = true;
    if (this.phase !== 'ready' || !this.isUnsaved) return;
    this.change({ phase: 'saved' });
    await this.storeDraft().catch((error: unknown) => console.error('Failed to save draft:', error));
  };

  private storeDraft(): Promise<void> {
    return saveCustomerFormDraft(this.formChange, this.origin);
  }

  /** Does nothing unless the form is waiting for the user. */
  private async work(phase: FormPhase, action: () => Promise<void>): Promise<void> {
    if (this.phase !== 'ready') return;
    this.change({ phase });
    try {
      await this.fields.complete();
      await action();
    } catch (error) {
      const message = reasonOf(error, '保存失败，请重试');
      void this.screen.alert.showError('错误', message);
    } finally {
      if (this.phase === phase) this.change({ phase: 'ready' });
      if (this.isTaken) void this.keep();
    }
  }

  /** Says what is missing, and shows where. */
  private refuse(problem: string): void {
    void this.screen.alert.showWarning('提示', problem);
    const field = fieldOf(problem);
    if (!field) return;
    this.fields.blame(field, problem);
    this.screen.reveal(field);
  }

  readonly saveDraft = async (): Promise<void> => {
    if (this.phase !== 'ready') return;
    const { alert, back } = this.screen;
    if (!this.fields.current().shopSignName.trim()) {
      this.refuse('暂存前请先输入门头对外名称');
      return;
    }
    await this.work('drafting', async () => {
      try {
        await this.storeDraft();
      } catch (error) {
        console.error('Failed to save draft:', error);
        void alert.showWarning('提示', error instanceof SealedTextError ? error.message : '保存草稿失败');
        return;
      }
      this.change({ phase: 'saved' });
      back();
    });
  };

  readonly save = async (): Promise<void> => {
    if (this.phase !== 'ready') return;
    const problem = validateCustomerForm(this.fields.current(), this.isPhoneTyped);
    if (problem) {
      this.refuse(problem);
      return;
    }
    await this.work('saving', async () => {
      const same = this.edited ? [] : sameCustomers(await readableCustomers(), this.fields.current());
      if (same.length > 0) this.showSame(same);
      else await this.store();
    });
  };

  private showSame(same: readonly string[]): void {
    const copy = async () => {
      await copyText(namesIn(same));
      void this.screen.alert.showWarning('已复制', '重复的客户名称已复制到剪贴板');
    };
    showAlert('发现重复客户', same.join('\n'), [
      { text: '复制名称', onPress: () => void copy() },
      { text: '去查询', onPress: () => this.screen.open('/customer') },
      { text: '继续保存', onPress: () => void this.work('saving', () => this.store()) },
      { text: '取消', style: 'cancel' },
    ]);
  }

  private async store(acknowledgeDuplicate = false): Promise<void> {
    const { edited, origin } = this;
    if (!edited && !acknowledgeDuplicate) {
      const found = await findSimilar(this.fields.current());
      if (found?.duplicated) {
        void this.askAboutSimilar(found, openableCustomer(found, await readableCustomers()));
        return;
      }
    }
    const operator = await getOperator();
    const result = await saveCustomerForm({
      ...this.formChange,
      origin,
      operator,
      acknowledgeDuplicate,
    });
    this.change({ phase: 'saved' });
    void this.close(result);
  }

  private async askAboutSimilar(found: DuplicateCheckResult, existing: string | null): Promise<void> {
    const { alert, open } = this.screen;
    const isConfirmed = await alert.showAlert({
      type: 'warning',
      title: '检测到可能重复的客户',
      message: `系统里已有相似客户：\n\n${formatDuplicateMessage(found)}\n\n建议打开已有客户继续编辑；确属不同客户再选择「仍要新建」。`,
      confirmText: existing ? '打开已有客户' : '我知道了',
      cancelText: '仍要新建',
      showCancel: true,
    });
    if (isConfirmed) {
      if (existing) open('/customer-create', { editId: existing });
      return;
    }
    const isSure = await alert.showAlert({
      type: 'confirm',
      title: '确认仍要新建？',
      message: '这会创建一条新的客户档案，与已有记录可能重复。本次选择会记入操作日志以便追溯。',
      confirmText: '确认新建',
      cancelText: '取消',
      showCancel: true,
    });
    if (isSure) await this.work('saving', () => this.store(true));
  }

  /** Each message waits for the one before: a newer dialog would take its place unseen. */
  private async close({ failures, message }: SaveResult): Promise<void> {
    const { alert, back, isShown } = this.screen;
    for (const failure of failures) await alert.showError(failure.title, failure.message);
    void alert.showSuccess('成功', message);
    await delay(LEAVE_AFTER_MS);
    if (isShown()) back();
  }
}

/** None when they cannot be read in time: then nothing keeps the new one from being saved. */
const readableCustomers = (): Promise<readonly Customer[]> =>
  withTimeout(getLocalCustomers(), CHECK_MS, 'no answer in time').catch((error: unknown) => {
    console.warn('[CustomerCreate] Duplicate check failed:', error);
    return [];
  });

/** Null when nobody could tell in time. */
function findSimilar({
  shopSignName,
  companyName,
  phone,
}: CustomerForm): Promise<DuplicateCheckResult | null> {
  const check = checkCustomerDuplicate({
    shopSignName: shopSignName.trim(),
    companyName: companyName.trim(),
    contactPhone: phone.trim(),
  });
  return withTimeout(check, CHECK_MS, 'no answer in time').catch(() => null);
}

function captureDay(value: string | number | undefined): string | undefined {
  // Milliseconds may come as a text too.
  const moment = Number(value) || value;
  return moment ? toLocalDateKey(moment) || undefined : undefined;
}

function startOf(params: Partial<FormParams>): CustomerForm {
  const form = newCustomerForm(captureDay(params.photoCaptureDate));
  if (params.fromPhoto !== 'true') return form;
  const { address = '', photoUri } = params;
  return {
    ...form,
    address,
    ...detectRegionFromAddress(address),
    latitude: parseFloat(params.latitude ?? '') || null,
    longitude: parseFloat(params.longitude ?? '') || null,
    sitePhotos: photoUri ? [resolvePhotoUri(photoUri)] : [],
  };
}
