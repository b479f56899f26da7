import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { changedFields, refilled } from '@/records/base/changes';
import { trimmedText } from '@/records/base/fields';
import { type Lead, LEAD_FIELDS_TOGETHER } from '@/records/base/leadTypes';
import { isRefusal } from '@/records/base/requests';
import { readLead, type SavedLead, updateLocalOutcallCustomer } from '@/records/leads';
import { normalizeElectricityUsage } from '@/records/vocabulary/usage';
import { showAlert } from '@/ui/dialogs';

import { placeLead } from '../actions/placeLead';
import { leadEntryStatus, leadName } from '../rules/leadFields';

export type LeadForm = Partial<Lead>;

const AS_TYPED = [
  ...['phone', 'legal_person', 'address', 'region', 'meter_number', 'power_station', 'customer_status'],
  ...['fixed_price', 'peak_price', 'flat_price', 'valley_price'],
];

function written(form: LeadForm): LeadForm {
  const entryStatus = leadEntryStatus(form, '');
  return {
    ...Object.fromEntries(AS_TYPED.map((field) => [field, form[field] ?? undefined])),
    name: form.name,
    customer_name: form.name,
    entry_status: entryStatus,
    market_status: entryStatus,
    electricity_usage: normalizeElectricityUsage(form.electricity_usage),
    usage_period: form.usage_period ?? '',
    usage_raw_kwh: form.usage_raw_kwh ?? null,
    usage_monthly_kwh: form.usage_monthly_kwh ?? null,
    industry_type: form.industry_type || '',
    price_mode: form.price_mode || '固定价',
  };
}

/** Another range than the stored one: the exact figure that lists go by is not true any more. */
export const chosenUsage = (form: LeadForm, electricity_usage: string): LeadForm =>
  electricity_usage === form.electricity_usage
    ? {}
    : { electricity_usage, usage_period: '', usage_raw_kwh: null, usage_monthly_kwh: null };

interface LeadEditState {
  form: LeadForm;
  /** Without it a save would blank what the form has never seen. */
  hasLead: boolean;
  /** False while the backend has not answered: then the form has the lead as it was read before, or not at all. */
  isReached: boolean;
  isLoading: boolean;
  isSaving: boolean;
}

/** The form that changes one lead. */
export class LeadEdit extends Watched<LeadEditState> {
  private readonly loads = newestLoad();
  /** The form as it was filled in last. */
  private untouched: LeadForm = {};
  /** Ends when the address of the last save has its place. */
  placed = Promise.resolve();

  constructor(private readonly id: string) {
    super({ form: {}, hasLead: false, isReached: true, isLoading: true, isSaving: false });
  }

  /** Runs again when something newer may have come: what the user has changed stays. */
  async load(): Promise<void> {
    const isNewest = this.loads.start();
    this.change({ isLoading: !this.current().hasLead });
    try {
      const { lead, isReached } = this.id ? await readLead(this.id) : { lead: null, isReached: true };
      if (isNewest()) this.change({ isReached });
      if (lead && isNewest()) {
        const electricity_usage = normalizeElectricityUsage(lead.electricity_usage);
        const stored = { ...lead, name: leadName(lead), electricity_usage };
        const { form, untouched } = refilled(
          { form: this.current().form, untouched: this.untouched },
          stored,
        );
        this.untouched = untouched;
        this.change({ form, hasLead: true });
      }
    } catch (error) {
      console.error('Failed to fetch outcall customer:', error);
    }
    if (isNewest()) this.change({ isLoading: false });
  }

  readonly edit = (changes: LeadForm): void => this.change({ form: { ...this.current().form, ...changes } });

  /** Null when it is not saved; why not, it says itself. */
  async handleSave(): Promise<SavedLead | null> {
    const { form } = this.current();
    if (!trimmedText(form.name)) {
      showAlert('提示', '请输入客户名称');
      return null;
    }
    this.change({ isSaving: true });
    try {
      if (!this.current().hasLead) throw new Error('the lead was not read');
      const changes = changedFields(written(form), written(this.untouched), LEAD_FIELDS_TOGETHER);
      const saved = await updateLocalOutcallCustomer(this.id, changes);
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
