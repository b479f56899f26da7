import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { addressInRegion, geocode } from '@/features/maps';
import { trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { readLead, updateLocalOutcallCustomer } from '@/records/leads';
import { normalizeElectricityUsage } from '@/records/vocabulary/usage';
import { showAlert } from '@/ui/dialogs';

import { leadEntryStatus, leadName } from '../rules/leadFields';

export type LeadForm = Partial<Lead>;

/** Written as the form has them; one without a value is left alone. */
const AS_TYPED = [
  ...['phone', 'legal_person', 'address', 'region', 'meter_number', 'power_station'],
  ...['customer_status', 'visit_type', 'latitude', 'longitude'],
  ...['fixed_price', 'peak_price', 'flat_price', 'valley_price'],
];

function changesOf(form: LeadForm): LeadForm {
  const entryStatus = leadEntryStatus(form, '');
  return {
    ...Object.fromEntries(
      AS_TYPED.filter((field) => form[field] != null).map((field) => [field, form[field]]),
    ),
    name: form.name,
    customer_name: form.name,
    entry_status: entryStatus,
    market_status: entryStatus,
    electricity_usage: normalizeElectricityUsage(form.electricity_usage),
    industry_type: form.industry_type || '',
    price_mode: form.price_mode || '固定价',
    updated_at: new Date().toISOString(),
  };
}

/** A lead that has a position keeps it, whatever becomes of its address. */
async function withPosition(form: LeadForm): Promise<LeadForm> {
  const address = addressInRegion(form.address, form.region);
  if (!address || (Number(form.latitude) && Number(form.longitude))) return form;
  try {
    const found = await geocode(address);
    return found ? { ...form, latitude: found.lat, longitude: found.lng } : form;
  } catch (error) {
    console.warn('[OutcallEdit] Auto geocode failed:', error);
    return form;
  }
}

/** The form that changes one lead. */
export class LeadEdit extends Watched<{ form: LeadForm; isLoading: boolean; isSaving: boolean }> {
  private readonly loads = newestLoad();
  /** Without it a save would blank what the form has never seen. */
  private hasLead = false;

  constructor(private readonly id: string) {
    super({ form: {}, isLoading: true, isSaving: false });
  }

  async load(): Promise<void> {
    const isNewest = this.loads.start();
    try {
      const lead = this.id ? (await readLead(this.id)).lead : null;
      if (lead && isNewest()) {
        this.hasLead = true;
        const electricity_usage = normalizeElectricityUsage(lead.electricity_usage);
        this.change({ form: { ...lead, name: leadName(lead), electricity_usage } });
      }
    } catch (error) {
      console.error('Failed to fetch outcall customer:', error);
    }
    if (isNewest()) this.change({ isLoading: false });
  }

  readonly edit = (changes: LeadForm): void => this.change({ form: { ...this.current().form, ...changes } });

  /** Tells whether it is saved; why not, it says itself. */
  async handleSave(): Promise<boolean> {
    const { form } = this.current();
    if (!trimmedText(form.name)) {
      showAlert('提示', '请输入客户名称');
      return false;
    }
    this.change({ isSaving: true });
    try {
      if (!this.hasLead) throw new Error('the lead was not read');
      await updateLocalOutcallCustomer(this.id, changesOf(await withPosition(form)));
      return true;
    } catch (error) {
      console.error('Save failed:', error);
      showAlert('错误', '保存失败');
      return false;
    } finally {
      this.change({ isSaving: false });
    }
  }
}
