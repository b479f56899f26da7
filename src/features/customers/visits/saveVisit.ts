import { removeFollowUpEvent, syncFollowUpEvent } from '@/features/reminders';
import { givenFields } from '@/records/base/fields';
import type { CustomerFields, VisitFields } from '@/records/base/types';
import { saveVisit } from '@/records/customers';
import { changeCustomerFiles } from '@/records/files/customerFiles';
import { leadingNumber } from '@/records/vocabulary/typedNumbers';
import { shouldShowFollowUpSchedule } from '@/records/vocabulary/vocabularies';

import { type CustomerForm, GREEN_POWER_PERCENT } from '../form/customerFormState';
import type { FollowupCustomerSummary } from './visitForm';

/** What a saved visit writes: itself, and what it changes of its customer. */
export interface VisitOrder {
  customer: FollowupCustomerSummary;
  form: CustomerForm;
  /** The form as it was loaded. */
  loaded: CustomerForm;
  operator: string;
  /** The stored visit that is changed. */
  visitId: string | null;
  /** For a visit that is added: the same at every attempt, so that one that failed halfway leaves no second visit. */
  newId: string;
  /**
   * No visit of the customer is later: then the customer takes its status and next date. Of an older one it takes only
   * what the user has changed.
   */
  isLatest: boolean;
  /** The day of the customer's latest visit, this one included. */
  latestDay: string;
  /** The place was taken for this visit; otherwise it is the customer's own. */
  hasOwnPlace: boolean;
}

/** Answers the visit's id. A visit that is gone is added anew. */
export async function writeVisit(order: VisitOrder): Promise<string> {
  const { customer, form, operator, visitId } = order;
  const { latitude, longitude, sitePhotos, followUpDate } = form;
  const hasSchedule = shouldShowFollowUpSchedule(form.status);
  const visit: VisitFields = {
    visitDate: form.visitDate,
    visitType: form.visitType,
    content: form.content.trim(),
    status: form.status,
    latitude: latitude || undefined,
    longitude: longitude || undefined,
  };
  const of = { customerId: customer.id, changes: customerChanges(order) };
  const options = { name: customer.shop_sign_name || customer.contact_name };
  if (visitId) {
    const changes: VisitFields = {
      ...visit,
      nextVisitDate: hasSchedule ? followUpDate : null,
      images: sitePhotos,
      updated_by: operator,
    };
    // Where the visit was is better known from the day itself than from the customer's record.
    if (!order.hasOwnPlace) {
      delete changes.latitude;
      delete changes.longitude;
    }
    if (await saveVisit({ ...of, visitId, visit: changes }, options)) return visitId;
  }
  const added = {
    ...visit,
    id: order.newId,
    nextVisitDate: (hasSchedule && followUpDate) || undefined,
    images: sitePhotos.length > 0 ? sitePhotos : undefined,
    created_by: operator,
  };
  return (await saveVisit({ ...of, visitId: null, visit: added }, options))!.id;
}

type FormField = 'status' | 'followUpDate' | 'followUpTime';

/** Whether the customer takes a field that only its latest visit decides. */
const decides = ({ form, loaded, isLatest }: VisitOrder, field: FormField): boolean =>
  isLatest || form[field] !== loaded[field];

/** What the customer's record takes over from the form: every field that holds something, shown or not. */
export function customerChanges(order: VisitOrder): CustomerFields {
  const { customer, form, loaded, latestDay, hasOwnPlace } = order;
  const { status, latitude, longitude, pricingMode } = form;
  const text = (value: string) => value.trim() || undefined;
  const number = (value: string) => leadingNumber(value) ?? undefined;
  const [contactName, phone] = [text(form.contactName), text(form.phone)];
  const isOurs = status === '我方已签约';
  const isPlaced = latitude && longitude && (hasOwnPlace || !customer.latitude || !customer.longitude);
  const percent = leadingNumber(form.greenPowerPercent) ?? 0;
  return givenFields({
    last_visit_at: `${latestDay}T12:00:00.000Z`,
    status: (status !== customer.status && decides(order, 'status') && status) || undefined,
    contact_name: contactName,
    contact_person: contactName,
    phone,
    contact_phone: phone,
    monthly_volume: number(form.monthlyVolume),
    legal_person_name: text(form.legalPersonName),
    legal_person_phone: text(form.legalPersonPhone),
    // Older spellings of a mode stay until another one is chosen.
    pricing_mode: (pricingMode === loaded.pricingMode && customer.pricing_mode) || pricingMode,
    peak_price: number(form.peakPrice),
    flat_price: number(form.flatPrice),
    valley_price: number(form.valleyPrice),
    needs_green_power: isOurs ? form.needsGreenPower : undefined,
    green_power_percent:
      isOurs && form.needsGreenPower ? (percent > 0 ? percent : Number(GREEN_POWER_PERCENT)) : undefined,
    contract_date: text(form.contractDate),
    contract_expiry_date: text(form.contractExpiryDate),
    renewal_date: text(form.renewalDate),
    contract_process: text(form.contractProcess),
    start_date: text(form.contractProcessDate),
    contract_process_date: text(form.contractProcessDate),
    renewal_status: text(form.renewalStatus),
    competitor_info: text(form.competitorName),
    competitor_price: number(form.competitorPrice),
    contract_price: number(form.fixedPrice),
    ...followUpChanges(order),
    ...(isPlaced && { latitude, longitude }),
  });
}

function followUpChanges(order: VisitOrder): CustomerFields {
  const { status, followUpDate, followUpTime } = order.form;
  if (!shouldShowFollowUpSchedule(status)) {
    return decides(order, 'status') ? { follow_up_date: null, follow_up_time: null } : {};
  }
  return {
    ...(followUpDate && decides(order, 'followUpDate') && { follow_up_date: followUpDate }),
    ...(followUpTime && decides(order, 'followUpTime') && { follow_up_time: followUpTime }),
  };
}

/** What was already stored is not stored twice. */
export async function storeFiles({ customer, form }: VisitOrder): Promise<void> {
  if (form.bills.length > 0) await changeCustomerFiles(customer.id, 'bill', { added: form.bills });
  if (form.contracts.length > 0)
    await changeCustomerFiles(customer.id, 'contract', { added: form.contracts });
}

const CALENDAR_NOTE_LENGTH = 100;

/** Brings the phone's calendar in line with the next follow-up, where the user has allowed it. */
export async function planFollowUp(order: VisitOrder): Promise<void> {
  const { customer, form } = order;
  const { followUpDate, followUpTime, visitType } = form;
  if (!shouldShowFollowUpSchedule(form.status)) {
    // The customer has none any more: nobody is to be reminded of it.
    if (decides(order, 'status')) await removeFollowUpEvent(customer.id, customer.calendar_event_id);
    return;
  }
  const isChanged = decides(order, 'followUpDate') || decides(order, 'followUpTime');
  if (!form.syncsCalendar || !isChanged || !followUpDate || !followUpTime) return;
  const shopSignName = customer.shop_sign_name || customer.contact_name || '客户';
  const event = {
    customerId: customer.id,
    shopSignName,
    companyName: '',
    contactName: customer.contact_name || shopSignName,
    contactPhone: customer.phone,
    address: customer.address,
    followUpDate,
    followUpTime,
    notes: `类型: ${visitType}\n内容: ${form.content.trim().slice(0, CALENDAR_NOTE_LENGTH)}`,
    status: visitType,
  };
  const { success, error } = await syncFollowUpEvent(event, customer.calendar_event_id);
  if (!success) console.warn('[CustomerFollowup] 日历同步失败:', error);
}
