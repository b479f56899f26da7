import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { type FilledForm, refilled } from '@/records/base/changes';
import { isRefusal } from '@/records/base/requests';
import { readLead, type SavedLead, updateLocalOutcallCustomer } from '@/records/leads';
import { normalizeElectricityUsage } from '@/records/vocabulary/usage';
import { showAlert } from '@/ui/dialogs';

import { placeLead } from '../actions/placeLead';
import { changesIn, FORM_FIELDS_TOGETHER, formOf, hasUnsavedChanges, type LeadForm } from '../form/leadForm';

interface LeadEditState extends FilledForm<LeadForm> {
  /** Whether the lead is loaded. Saving without it would clear fields that the form has never shown. */
  hasLead: boolean;
  /** False when the backend hasn't answered: the form then shows a cached lead, or none. */
  isReached: boolean;
  isLoading: boolean;
  isSaving: boolean;
}

/** State of the form for editing a lead. */
export class LeadEdit extends Watched<LeadEditState> {
  readonly together = FORM_FIELDS_TOGETHER;
  private readonly loads = newestLoad();
  /** Resolves when the lead's position has been updated after a save. */
  placed = Promise.resolve();

  constructor(private readonly id: string) {
    const form = formOf(null);
    super({ form, baseline: form, hasLead: false, isReached: true, isLoading: true, isSaving: false });
  }

  /** Loads the lead. Can be called again for newer data; what the user has changed stays. */
  async load(): Promise<void> {
    const isNewest = this.loads.start();
    this.change({ isLoading: !this.current().hasLead });
    try {
      const { lead, isReached } = this.id ? await readLead(this.id) : { lead: null, isReached: true };
      if (isNewest()) this.change({ isReached });
      if (lead && isNewest()) {
        const stored = {
          ...formOf(lead),
          electricity_usage: normalizeElectricityUsage(lead.electricity_usage),
        };
        this.change({ ...refilled(this.current(), stored, FORM_FIELDS_TOGETHER), hasLead: true });
      }
    } catch (error) {
      console.error('Failed to fetch outcall customer:', error);
    }
    if (isNewest()) this.change({ isLoading: false });
  }

  readonly edit = (changes: Partial<LeadForm>): void =>
    this.change({ form: { ...this.current().form, ...changes } });

  get hasUnsavedChanges(): boolean {
    return hasUnsavedChanges(this.current());
  }

  /** Returns null if it isn't saved; the user has then been told why. */
  async handleSave(): Promise<SavedLead | null> {
    if (!this.current().form.name.trim()) {
      showAlert('提示', '请输入客户名称');
      return null;
    }
    this.change({ isSaving: true });
    try {
      if (!this.current().hasLead) throw new Error('the lead was not read');
      const saved = await updateLocalOutcallCustomer(this.id, changesIn(this.current()));
      this.placed = placeLead(this.id);
      return saved;
    } catch (error) {
      console.error('Save failed:', error);
      showAlert('错误', isRefusal(error) ? error.message : '保存失败');
      return null;
    } finally {
      this.change({ isSaving: false });
    }
  }
}
