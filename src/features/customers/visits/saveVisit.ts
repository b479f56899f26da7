import { trackNoteUsage } from '@/core/fields/quickNotes';
import { placeCustomer, settledSpot } from '@/features/maps';
import { removeFollowUpEvent, syncFollowUpEvent } from '@/features/reminders';
import { changedFields } from '@/records/base/changes';
import { FIELDS_TOGETHER } from '@/records/base/customerFields';
import type { CustomerFields, VisitFields } from '@/records/base/types';
import { type SavedWith, saveVisit } from '@/records/customers';
import { FILES_PART, filesPart, filesProblem } from '@/records/files/customerFiles';
import { checkVisitPictures } from '@/records/files/photoParts';
import { BINDING_PART, bindingPart } from '@/records/photos';
import { type Part, waitingLine } from '@/records/queue';
import { noteAgreed } from '@/records/reminders';
import { leadingNumber } from '@/records/vocabulary/typedNumbers';
import { SIGNED_WITH_US, shouldShowFollowUpSchedule } from '@/records/vocabulary/vocabularies';

import { type CustomerForm, GREEN_POWER_PERCENT, pricesFrom } from '../form/customerFormState';
import { customerPlace, type FollowupCustomerSummary } from './visitForm';

/** What a saved visit writes: itself, and what it changes of its customer. */
interface VisitOrder {
  customer: FollowupCustomerSummary;
  form: CustomerForm;
  /** The form as it was filled in last. */
  untouched: CustomerForm;
  operator: string;
  /** The stored visit that is changed; null for a new one. */
  visitId: string | null;
  /** For a visit that is added: the same at every press. */
  newId: string;
  /** The place was taken for this visit; otherwise it is the customer's own. */
  hasOwnPlace: boolean;
  /** The photo that it was made from. */
  photoRecordId?: string;
}

/** A visit's title is made of both. */
const TOGETHER = [['visitType', 'status'] as const];

const visitFrom = (form: CustomerForm) => ({
  visitDate: form.visitDate,
  visitType: form.visitType,
  content: form.content.trim(),
  status: form.status,
  nextVisitDate: shouldShowFollowUpSchedule(form.status) ? form.followUpDate : null,
  images: form.sitePhotos,
});

/** What the user has changed of a stored visit. */
function visitChanges({ form, untouched, operator, hasOwnPlace }: VisitOrder): VisitFields {
  const { latitude, longitude } = form;
  const changes: VisitFields = {
    ...changedFields(visitFrom(form), visitFrom(untouched), TOGETHER),
    // Where the visit was is better known from the day itself than from the customer's record.
    ...(hasOwnPlace && { latitude, longitude }),
  };
  return Object.keys(changes).length > 0 ? { ...changes, updated_by: operator } : {};
}

function newVisit({ form, newId, operator }: VisitOrder): VisitFields {
  const { nextVisitDate, images, ...visit } = visitFrom(form);
  return {
    ...visit,
    id: newId,
    nextVisitDate: nextVisitDate || undefined,
    images: images.length > 0 ? images : undefined,
    latitude: form.latitude || undefined,
    longitude: form.longitude || undefined,
    created_by: operator,
  };
}

/** Every field that holds something, shown or not. */
function customerOfVisit(form: CustomerForm, status: string): CustomerFields {
  const text = (value: string) => value.trim() || undefined;
  const number = (value: string) => leadingNumber(value) ?? undefined;
  const [contactName, phone] = [text(form.contactName), text(form.phone)];
  const isOurs = status === SIGNED_WITH_US;
  const percent = leadingNumber(form.greenPowerPercent) ?? 0;
  const hasSchedule = shouldShowFollowUpSchedule(form.status);
  return {
    status: text(form.status),
    contact_name: contactName,
    contact_person: contactName,
    phone,
    contact_phone: phone,
    monthly_volume: number(form.monthlyVolume),
    legal_person_name: text(form.legalPersonName),
    legal_person_phone: text(form.legalPersonPhone),
    ...pricesFrom(form, undefined),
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
    follow_up_date: hasSchedule ? text(form.followUpDate) : null,
    follow_up_time: hasSchedule ? text(form.followUpTime) : null,
  };
}

/** Whoever was on the spot knows best where the customer is. Any other place serves only where none is known. */
const movesCustomer = ({ customer, form, hasOwnPlace }: VisitOrder): boolean =>
  settledSpot(customerPlace(customer, form)) !== null &&
  (hasOwnPlace || !customer.latitude || !customer.longitude);

/** What the customer takes over from the form: what the user has changed there. */
function customerChanges(order: VisitOrder): CustomerFields {
  const { customer, form, untouched } = order;
  const { status, latitude, longitude } = form;
  return {
    ...changedFields(customerOfVisit(form, status), customerOfVisit(untouched, status), FIELDS_TOGETHER),
    // Else nobody would be reminded of the next follow-up with a draft.
    ...(customer.isDraft && { status }),
    ...(movesCustomer(order) && { latitude, longitude }),
  };
}

/** What goes with the visit. */
function partsOf({ customer, form, photoRecordId }: VisitOrder): Part[] {
  const name = customer.shop_sign_name || customer.contact_name;
  const parts = [
    filesPart('bill', { added: form.bills }),
    filesPart('contract', { added: form.contracts }),
    photoRecordId ? bindingPart(photoRecordId, name) : null,
  ];
  return parts.filter((part) => part !== null);
}

/** Stores all of it at once. A visit that is gone is added anew. */
async function store(order: VisitOrder): Promise<SavedWith> {
  const { customer, visitId } = order;
  const of = { customerId: customer.id, changes: customerChanges(order) };
  const options = { name: customer.shop_sign_name || customer.contact_name, parts: partsOf(order) };
  const { follow_up_date } = of.changes;
  if (follow_up_date) await noteAgreed(customer.id, follow_up_date);
  if (visitId) {
    const visit = visitChanges(order);
    if (visit.images) checkVisitPictures(order.form.sitePhotos);
    const isChanged = Object.keys({ ...visit, ...of.changes }).length + options.parts.length > 0;
    if (!isChanged) return { isWaiting: false, failures: [] };
    const saved = await saveVisit({ ...of, visitId, visit }, options);
    if (saved) return saved;
  }
  checkVisitPictures(order.form.sitePhotos);
  return (await saveVisit({ ...of, visitId: null, visit: newVisit(order) }, options))!;
}

/**
 * Answers what to add to the message that the visit is saved, and whether all of it could be done. Fails when files would
 * be lost with the form.
 */
export async function saveVisitForm(order: VisitOrder): Promise<{ text: string; isWhole: boolean }> {
  const saved = await store(order);
  const lost = saved.failures.find(({ kind, isKept }) => kind === FILES_PART && !isKept);
  if (lost) throw new Error(filesProblem(lost));
  void trackNoteUsage(order.form.content);
  const { customer, form } = order;
  if (form.formerAddress !== null) void placeCustomer(customer.id, customerPlace(customer, form));
  await planFollowUp(order);
  // The photo can be bound where it is shown.
  const failures = saved.failures.filter(({ kind }) => kind !== BINDING_PART);
  const problems = failures.map((failure) =>
    failure.kind === FILES_PART ? filesProblem(failure) : failure.reason,
  );
  return {
    text: [...problems, waitingLine(saved)].filter(Boolean).join('\n'),
    isWhole: problems.length === 0,
  };
}

const CALENDAR_NOTE_LENGTH = 100;

/** Brings the phone's calendar in line with the next follow-up, where the user has allowed it. */
async function planFollowUp(order: VisitOrder): Promise<void> {
  const { customer, form, visitId } = order;
  const { followUpDate, followUpTime, visitType } = form;
  const changes = customerChanges(order);
  if (!shouldShowFollowUpSchedule(form.status)) {
    // The customer has none any more: nobody is to be reminded of it.
    if (!visitId || 'status' in changes) await removeFollowUpEvent(customer.id, customer.calendar_event_id);
    return;
  }
  const isMoved = 'follow_up_date' in changes || 'follow_up_time' in changes;
  if (!isMoved) return;
  if (!form.syncsCalendar || !changes.follow_up_date || !followUpTime) {
    // It would ring on the old day.
    await removeFollowUpEvent(customer.id, customer.calendar_event_id);
    return;
  }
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
    notes: `类型: ${visitType}\n内容: ${[...form.content.trim()].slice(0, CALENDAR_NOTE_LENGTH).join('')}`,
    status: visitType,
  };
  const { success, error } = await syncFollowUpEvent(event, customer.calendar_event_id);
  if (!success) console.warn('[CustomerFollowup] 日历同步失败:', error);
}
