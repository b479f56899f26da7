import { trackNoteUsage } from '@/core/fields/quickNotes';
import { placeCustomer, spotToSave } from '@/features/maps';
import { removeFollowUpEvent, syncFollowUpEvent } from '@/features/reminders';
import { changedFields } from '@/records/base/changes';
import { FIELDS_TOGETHER } from '@/records/base/customerFields';
import type { CustomerFields, VisitFields } from '@/records/base/types';
import { type SaveOutcome, saveVisit } from '@/records/customers';
import { FILES_PART, filesPart, filesProblem } from '@/records/files/customerFiles';
import { checkVisitPictures } from '@/records/files/photoParts';
import { BINDING_PART, bindingPart } from '@/records/photos';
import { type Part, waitingLine } from '@/records/queue';
import { saveArrangedTime } from '@/records/reminders';
import { leadingNumber } from '@/records/vocabulary/typedNumbers';
import { SIGNED_WITH_US, shouldShowFollowUpSchedule } from '@/records/vocabulary/vocabularies';

import { type CustomerForm, GREEN_POWER_PERCENT, pricesFrom } from '../form/customerFormState';
import { customerPlace, type FollowupCustomerSummary } from './visitForm';

/** What is needed to save a visit, along with the changes to its customer. */
interface VisitInput {
  customer: FollowupCustomerSummary;
  form: CustomerForm;
  /** The form without the user's changes. */
  baseline: CustomerForm;
  operator: string;
  /** The stored visit that is changed; null for a new one. */
  visitId: string | null;
  /** Id of a new visit. It stays the same when the user tries again. */
  newId: string;
  /** The position was found for this visit; otherwise it is that of the customer. */
  hasOwnPlace: boolean;
  /** Whether the position is the customer's, not merely where the user was during a phone call. */
  isAtCustomer: boolean;
  /** The photo that the visit was created from. */
  photoRecordId?: string;
}

/** Fields that are saved together, since the visit's title consists of both. */
const TOGETHER = [['visitType', 'status'] as const];

const visitFrom = (form: CustomerForm) => ({
  visitDate: form.visitDate,
  visitType: form.visitType,
  content: form.content.trim(),
  status: form.status,
  nextVisitDate: shouldShowFollowUpSchedule(form.status) ? form.followUpDate : null,
  images: form.sitePhotos,
});

/** Returns the fields of a stored visit that the user has changed. */
function visitChanges({ form, baseline, operator, hasOwnPlace }: VisitInput): VisitFields {
  const { latitude, longitude } = form;
  const changes: VisitFields = {
    ...changedFields(visitFrom(form), visitFrom(baseline), TOGETHER),
    // A position found during the visit is more reliable than that in the customer's record.
    ...(hasOwnPlace && { latitude, longitude }),
  };
  return Object.keys(changes).length > 0 ? { ...changes, updated_by: operator } : {};
}

function newVisit({ form, newId, operator }: VisitInput): VisitFields {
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

/** Returns all customer fields that have a value in the form, even if they are hidden. */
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

/**
 * Returns whether the position becomes the customer's: one found for this visit always does, any other only if
 * the customer has none.
 */
const movesCustomer = ({ customer, form, hasOwnPlace, isAtCustomer }: VisitInput): boolean =>
  isAtCustomer &&
  spotToSave(customerPlace(customer, form)) !== null &&
  (hasOwnPlace || !customer.latitude || !customer.longitude);

/** Returns the customer's fields that the user has changed in the form. */
function customerChanges(input: VisitInput): CustomerFields {
  const { customer, form, baseline } = input;
  const { status, latitude, longitude } = form;
  return {
    // Both with the new status, since green power would otherwise count as changed along with it.
    ...changedFields(customerOfVisit(form, status), customerOfVisit(baseline, status), FIELDS_TOGETHER),
    // A draft gets the status in any case: otherwise nobody would be reminded of its next follow-up.
    ...(customer.isDraft && { status }),
    ...(movesCustomer(input) && { latitude, longitude }),
  };
}

/** Returns what is saved along with the visit: files, and the link to its photo. */
function partsOf({ customer, form, photoRecordId }: VisitInput): Part[] {
  const name = customer.shop_sign_name || customer.contact_name;
  const parts = [
    filesPart('bill', { added: form.bills }),
    filesPart('contract', { added: form.contracts }),
    photoRecordId ? bindingPart(photoRecordId, name) : null,
  ];
  return parts.filter((part) => part !== null);
}

/** Saves everything in one call. A visit that no longer exists is added again. */
async function store(input: VisitInput): Promise<SaveOutcome> {
  const { customer, visitId } = input;
  const changes = customerChanges(input);
  const target = { customerId: customer.id, changes };
  const options = { name: customer.shop_sign_name || customer.contact_name, parts: partsOf(input) };
  if (changes.follow_up_date) await saveArrangedTime(customer.id, changes.follow_up_date);
  if (visitId) {
    const visit = visitChanges(input);
    if (visit.images) checkVisitPictures(input.form.sitePhotos);
    const isChanged = Object.keys({ ...visit, ...changes }).length + options.parts.length > 0;
    if (!isChanged) return { isWaiting: false, failures: [] };
    const imagesBefore = input.baseline.sitePhotos;
    const saved = await saveVisit({ ...target, visitId, visit, imagesBefore }, options);
    if (saved) return saved;
  }
  checkVisitPictures(input.form.sitePhotos);
  return (await saveVisit({ ...target, visitId: null, visit: newVisit(input) }, options))!;
}

/**
 * Saves the visit. Returns a text to add to the success message, and whether everything was saved. Throws if
 * files would be lost when the form closes.
 */
export async function saveVisitForm(input: VisitInput): Promise<{ text: string; isWhole: boolean }> {
  const saved = await store(input);
  const lost = saved.failures.find(({ kind, isKept }) => kind === FILES_PART && !isKept);
  if (lost) throw new Error(filesProblem(lost));
  void trackNoteUsage(input.form.content);
  const { customer, form, isAtCustomer } = input;
  if (isAtCustomer && form.formerAddress !== null)
    void placeCustomer(customer.id, customerPlace(customer, form));
  await planFollowUp(input);
  // A missing link isn't reported: the user can link the photo where it is shown.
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

/** Updates the phone's calendar to match the next follow-up, if the user has enabled that. */
async function planFollowUp(input: VisitInput): Promise<void> {
  const { customer, form, visitId } = input;
  const { followUpDate, followUpTime, visitType } = form;
  const changes = customerChanges(input);
  if (!shouldShowFollowUpSchedule(form.status)) {
    // There is no next follow-up any more, so nobody should be reminded of it.
    if (!visitId || 'status' in changes) await removeFollowUpEvent(customer.id, customer.calendar_event_id);
    return;
  }
  const isMoved = 'follow_up_date' in changes || 'follow_up_time' in changes;
  if (!isMoved) return;
  if (!form.syncsCalendar || !changes.follow_up_date || !followUpTime) {
    // The existing event would ring on the old day.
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
