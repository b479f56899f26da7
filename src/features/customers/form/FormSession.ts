import { NoAnswerError } from '@/core/backend/apiClient';
import { delay } from '@/core/lib/async';
import { reasonOf } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import { getAppMode } from '@/core/session/connectionMode';
import { SealedTextError, withoutSealed } from '@/records/base/sealedText';
import { isCustomerGone, newCustomerId, patchCustomerFields } from '@/records/customers';
import { copyToCache } from '@/records/forms/fillingIn';
import type { DuplicateCheck } from '@/records/queue';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

import { askToLeave } from './askToLeave';
import type { CustomerForm } from './customerFormState';
import { FormCustomer } from './FormCustomer';
import { FormFields } from './FormFields';
import { defaultsForMissing, defaultsForStatus } from './formRules';
import { type FormParams, startOf } from './formStart';
import { Interruption } from './Interruption';
import { loadConvertSource, loadCustomerData, type OpenedCustomer } from './openForm';
import { duplicateChecks } from './saving/duplicates';
import { getOperator } from './saving/operator';
import { saveCustomerForm, type SaveResult } from './saving/saveCustomer';
import { type Problem, validateCustomerForm } from './saving/validation';
import { addPhotos } from './sections/placeAndPhotos';
import { recogniseCustomer } from './smartPaste/recognise';

/** What the session needs from its screen. */
export interface FormScreen {
  alert: AlertOperations;
  open(path: string, params?: object): void;
  back(): void;
  /** Scrolls to a field. */
  reveal(field: keyof CustomerForm): void;
  /** Tells whether the user still sees the form. */
  isShown(): boolean;
}

/**
 * *unread*: the backend doesn't answer and nothing is cached. *missing*: the customer doesn't exist. *asking*:
 * the user is being asked about the new customer, for example whether it is a duplicate.
 */
type FormPhase = 'loading' | 'unread' | 'missing' | 'ready' | 'saving' | 'asking' | 'drafting' | 'saved';

/** How long the success message shows before the form closes. */
const LEAVE_AFTER_MS = 1000;

/** Tells whether a draft of the form could be recognised in the customer list. */
const isNamed = ({ shopSignName, companyName, contactName, phone }: CustomerForm): boolean =>
  [shopSignName, companyName, contactName, phone].some((text) => text.trim() !== '');

interface FormState {
  phase: FormPhase;
  /** False while the form shows a cached customer because the backend hasn't answered. */
  isReached: boolean;
  /** A new customer needs a note about the first visit; a stored one can be edited without. */
  needsNote: boolean;
  /** False while the customer may have bills or contracts that the form doesn't show. */
  areFilesKnown: boolean;
}

/** An open customer form, from loading to saving. Runs one operation at a time, and none after a save. */
export class FormSession extends Watched<FormState> {
  readonly fields: FormFields;
  private readonly customer: FormCustomer;
  /** Kept for the whole session, so that pressing "保存" twice doesn't create two customers. */
  private readonly newId = newCustomerId();
  /** The sign-in screen has replaced this one. */
  private isTaken = false;
  private isAway = false;
  private readonly interruption: Interruption<Partial<FormParams>>;

  constructor(
    private params: Partial<FormParams>,
    private readonly screen: FormScreen,
  ) {
    super({
      phase: params.editId || params.convertFrom ? 'loading' : 'ready',
      isReached: true,
      needsNote: true,
      areFilesKnown: true,
    });
    this.fields = new FormFields(startOf(params));
    this.customer = new FormCustomer(this.fields, { photoRecordId: params.photoRecordId });
    const { editId, convertFrom, photoRecordId } = params;
    this.interruption = new Interruption(this.fields, {
      ids: ['customer', editId, convertFrom, photoRecordId],
      params,
      reopen: (before) => {
        this.params = before;
        this.fields.fill(startOf(before));
        this.customer.origin = { photoRecordId: before.photoRecordId };
      },
      hasOwnDate: () => this.customer.hasOwnDate,
      restored: copyToCache,
      // Added like album photos: the phone may no longer be where the photo was taken.
      add: (picked) => addPhotos(this.fields, Promise.resolve(picked), true),
    });
  }

  private get phase(): FormPhase {
    return this.current().phase;
  }

  readonly load = async (): Promise<void> => {
    const { editId, convertFrom } = this.params;
    if (!editId && !convertFrom) {
      await this.interruption.restore();
      return;
    }
    this.change({ phase: 'loading' });
    let failure = '';
    try {
      const isFound = await (editId ? this.loadCustomer(editId) : this.loadLead(convertFrom!));
      if (!isFound) failure = editId ? '未找到该客户数据' : '未找到该线索客户数据';
    } catch (error) {
      if (error instanceof NoAnswerError) return this.change({ phase: 'unread' });
      console.error('[CustomerCreate] not loaded:', error);
      failure = editId ? '加载客户数据失败' : '加载线索数据失败';
    }
    if (!failure) await this.interruption.restore();
    this.change({ phase: failure && editId ? 'missing' : 'ready' });
    if (failure && this.screen.isShown()) void this.screen.alert.showError('错误', failure);
  };

  private async loadCustomer(id: string): Promise<boolean> {
    const opened = await loadCustomerData(id);
    if (!opened) return false;
    this.interruption.identify(opened.edited.draftOf ?? id);
    this.fill(opened);
    return true;
  }

  private async loadLead(id: string): Promise<boolean> {
    const form = await loadConvertSource(id);
    if (!form) return false;
    this.customer.origin.leadId = id;
    this.fields.fill(form);
    return true;
  }

  /** Fills in a late answer of the backend or the date of a new day, except where the user has made entries. */
  readonly refresh = async (): Promise<void> => {
    if (this.phase === 'unread') return this.load();
    if (this.phase !== 'ready') return;
    const { editId } = this.params;
    const { visitDate } = startOf(this.params);
    if (!editId && !this.fields.hasInput && visitDate !== this.fields.current().visitDate) {
      this.fields.removeSuggestions();
      this.fields.fill({ visitDate });
    }
    const opened = editId ? await loadCustomerData(editId).catch(() => null) : null;
    if (opened && this.phase === 'ready') this.fill(opened);
  };

  private fill(opened: OpenedCustomer): void {
    const { isReached, areFilesKnown, edited } = opened;
    this.change({ isReached, areFilesKnown, needsNote: edited.isNew && !edited.isVisited });
    this.customer.fill(opened);
  }

  /** Selects a status and fills in its defaults. The customer's stored status brings back its contract. */
  readonly chooseStatus = (status: string): void => {
    const { fields, customer } = this;
    fields.change({ status });
    const form = fields.current();
    fields.suggest(status === customer.stored?.status ? defaultsForMissing(form) : defaultsForStatus(form));
  };

  /** Fills in the customer data found in a chat message. */
  readonly paste = (message: string): void => {
    const { fields, customer } = this;
    fields.change(recogniseCustomer(message, withoutSealed(fields.current()), new Date(), customer.stored));
  };

  private get isUnsaved(): boolean {
    return this.phase !== 'saved' && Object.keys(this.fields.entered).length > 0;
  }

  /** Leaves the form; asks first if entries would be lost. */
  readonly leave = async (): Promise<void> => {
    const { alert, back } = this.screen;
    if (!this.isUnsaved || (await askToLeave(alert))) back();
  };

  /**
   * Called when something else replaces the screen, such as the sign-in after a session has ended. Saves the
   * entries as a draft; entries without a name are restored when the form is next opened.
   */
  readonly keepEntries = async (): Promise<void> => {
    this.isTaken = true;
    if (this.phase !== 'ready' || !this.isUnsaved) return;
    if (!isNamed(this.fields.current())) return this.interruption.keep();
    this.change({ phase: 'saved' });
    await this.customer
      .keepDraft()
      .then(this.interruption.forget, (error: unknown) => console.error('Failed to save draft:', error));
  };

  /** Called when the user leaves the app. Keeps the entries, since Android may end it in the background. */
  readonly interrupt = async (): Promise<void> => {
    this.isAway = true;
    // The network edition stores a customer before it asks about duplicates.
    const isAsked = this.phase === 'asking' && (await getAppMode()) === 'offline';
    if (isAsked || this.phase === 'ready') await this.interruption.keep();
  };

  readonly resume = (): Promise<void> => {
    this.isAway = false;
    return this.interruption.forget();
  };

  /** Runs an operation in the given phase. Does nothing while another one is running or after a save. */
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
      if (this.isTaken) void this.keepEntries();
      else if (this.isAway) void this.interrupt();
    }
  }

  /** Shows a warning and scrolls to the field that caused it. */
  private refuse(problem: Problem): void {
    void this.screen.alert.showWarning('提示', problem.message);
    this.fields.showProblem(problem);
    this.screen.reveal(problem.field);
  }

  readonly saveDraft = async (): Promise<void> => {
    if (this.phase !== 'ready') return;
    const { alert, back } = this.screen;
    if (!this.fields.current().shopSignName.trim()) {
      this.refuse({ field: 'shopSignName', message: '暂存前请先输入门头对外名称' });
      return;
    }
    await this.work('drafting', async () => {
      try {
        await this.customer.keepDraft();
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
    const { needsNote } = this.current();
    const isPhoneTyped = 'phone' in this.customer.changes.entered;
    const problem = validateCustomerForm(this.fields.current(), isPhoneTyped, needsNote);
    if (problem) {
      this.refuse(problem);
      return;
    }
    await this.work('saving', () => this.store());
  };

  private async store(): Promise<void> {
    const { customer, newId } = this;
    const operator = await getOperator();
    const save = () =>
      saveCustomerForm({
        ...customer.changes,
        origin: customer.origin,
        operator,
        newId,
        duplicateChecks: customer.edited ? [] : this.checksForSave(),
      });
    const result = await save().catch(async (error: unknown) => {
      if (!(await this.hasLostOriginal())) throw error;
      return (await this.offerSavingAsNew()) ? save() : null;
    });
    if (!result) return;
    this.change({ phase: 'saved' });
    void this.close(result);
  }

  /** Tells whether the customer that this draft changes has been deleted or merged away since. */
  private async hasLostOriginal(): Promise<boolean> {
    const original = this.customer.edited?.draftOf;
    return Boolean(original) && isCustomerGone(original!).catch(() => false);
  }

  private async offerSavingAsNew(): Promise<boolean> {
    const question = '原客户已被删除或不在你的可见范围内，是否另存为新客户？';
    if (!(await this.ask(() => this.screen.alert.showConfirm('提示', question)))) return false;
    const edited = this.customer.edited!;
    await patchCustomerFields(edited.id, { draft_of: null });
    this.interruption.identify(edited.id);
    this.customer.edited = { ...edited, draftOf: null, isNew: true };
    this.change({ needsNote: true });
    if (this.fields.current().content.trim()) return true;
    this.refuse({ field: 'content', message: '请输入拜访内容' });
    return false;
  }

  /** Asks the user without the saving overlay covering the form. */
  private async ask(question: () => Promise<boolean>): Promise<boolean> {
    this.change({ phase: 'asking' });
    const isWanted = await question();
    this.change({ phase: 'saving' });
    return isWanted;
  }

  private checksForSave(): DuplicateCheck[] {
    return duplicateChecks(this.fields.current(), this.newId, this.screen).map((check) => async () => {
      const question = await check();
      return question && ((isLate) => (isLate ? question(true) : this.ask(() => question(false))));
    });
  }

  /** Shows the messages one after another, since a new dialog would replace the previous one. */
  private async close({ failures, message }: SaveResult): Promise<void> {
    const { alert, back, isShown } = this.screen;
    for (const failure of failures) await alert.showError(failure.title, failure.message);
    void alert.showSuccess('成功', message);
    await delay(LEAVE_AFTER_MS);
    if (isShown()) back();
  }
}
