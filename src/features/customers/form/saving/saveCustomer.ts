import { trackNoteUsage } from '@/core/fields/quickNotes';
import { withTimeout } from '@/core/lib/async';
import { toLocalDateKey } from '@/core/lib/dateKeys';
import { placeCustomer } from '@/features/maps';
import {
  correctFollowUpEvent,
  removeFollowUpEvent,
  requestPermissionWithFallback,
  syncFollowUpEvent,
} from '@/features/reminders';
import { refuseSealedText, withoutSealed } from '@/records/base/sealedText';
import type { CustomerFields, VisitFields } from '@/records/base/types';
import { clearCustomerDraft, saveVisitedCustomer, SITE_PHOTOS_PART, STATUS_ENTRY } from '@/records/customers';
import { FILES_PART, filesPart, filesProblem } from '@/records/files/customerFiles';
import { keptAddresses } from '@/records/files/keptFiles';
import { sitePhotosPart } from '@/records/files/photoParts';
import { conversionPart, markOutcallDirty } from '@/records/leads';
import { BINDING_PART, bindingPart } from '@/records/photos';
import { type DuplicateCheck, FORM_WAIT_MS, type Part, type PartFailure, savedText } from '@/records/queue';
import {
  getCalendarSyncMap,
  isSynced,
  readFollowUpState,
  saveArrangedTime,
  settlesFollowUp,
} from '@/records/reminders';
import { shouldShowFollowUpSchedule } from '@/records/vocabulary/vocabularies';

import { type CustomerForm, regionOf } from '../customerFormState';
import { type EditedCustomer, type FormOrigin, ownNote } from '../openForm';
import { fileChanges, type FormChange, isNewNote, recordChanges } from './changes';

/** Saves the customer form: works out what to store, stores it in one call and reports the result. */

interface CustomerInput extends FormChange {
  origin: FormOrigin;
  /** Name of the user who saves; may be empty. */
  operator: string;
  /** For a new customer: its id until the backend assigns one, and the duplicate checks to run. */
  newId?: string;
  duplicateChecks?: readonly DuplicateCheck[];
}

interface Notice {
  title: string;
  message: string;
}

export interface SaveResult {
  id: string;
  /** Messages about parts that couldn't be saved although the customer was. */
  failures: Notice[];
  /** The success message. */
  message: string;
}

/**
 * Saves the form. Throws when the customer can't be stored; nothing is stored then. Returns null when the user
 * decides against saving a duplicate.
 */
export async function saveCustomerForm(input: CustomerInput): Promise<SaveResult | null> {
  const sitePhotos = await keptAddresses(input.form.sitePhotos);
  const save = { ...input, form: { ...input.form, sitePhotos }, savedAt: new Date().toISOString() };
  const { edited, form, operator, newId, duplicateChecks } = save;
  const [fields, entries, parts] = [fieldsOf(save), entriesOf(save), partsOf(save)];
  const nextVisitDate = plannedDay(save);
  const { status } = form;
  const visits = entries.map((visit) => ({ ...visit, nextVisitDate, created_by: operator, status }));

  const isUnsent = edited?.isDraft || edited?.isRefused;
  const isChanged = isUnsent || Object.keys(fields).length + visits.length + parts.length > 0;
  const options = { name: nameOf(form), newId, duplicateChecks, parts };
  if (edited && !edited.isNew && fields.follow_up_date)
    await saveArrangedTime(edited.draftOf ?? edited.id, fields.follow_up_date);
  // Runs in parallel with the save, so that the user doesn't wait twice.
  const isEventNeeded = needsEvent(save, fields);
  const saved = isChanged ? await saveVisitedCustomer(edited?.id ?? null, fields, visits, options) : null;
  if (isChanged && !saved && edited) throw new Error('未找到该客户数据');
  if (!saved && !edited) return null;

  // Makes the lead list reload. The lead shows as converted there, even before the backend knows.
  if (save.origin.leadId) markOutcallDirty();
  void clearCustomerDraft();
  const id = saved?.customer.id ?? edited!.id;
  void placeCustomer(id, { ...form, region: regionOf(form) });
  for (const { visitType, content } of entries)
    if (visitType !== STATUS_ENTRY) void trackNoteUsage(content ?? '');
  const unstored = entries.filter((_, index) => saved?.visits[index]?.status === 'rejected');
  const failures = [
    ...(unstored.some(({ visitType }) => visitType !== STATUS_ENTRY) ? [VISIT_FAILED] : []),
    ...(saved?.failures ?? []).flatMap((failure) => noticeOf(failure) ?? []),
  ];
  const message = await planFollowUp(id, save, visits, await isEventNeeded);
  return { id, failures, message: saved ? savedText(message, saved) : message };
}

interface Save extends CustomerInput {
  savedAt: string;
}

function nameOf(form: CustomerForm): string {
  const { shopSignName, companyName, contactName } = withoutSealed(form);
  return [shopSignName, companyName, contactName].map((name) => name.trim()).find(Boolean) ?? '未命名客户';
}

const NO_FORM = { draft_form: null, draft_bills: null, draft_contracts: null };

function fieldsOf(save: Save): CustomerFields {
  const { edited, operator, savedAt } = save;
  const changes = recordChanges(save);
  if (!edited) return { ...changes, shop_sign_image: null, created_by: operator };
  if (Object.keys(changes).length > 0) {
    Object.assign(changes, { last_edited_by: operator, last_edited_at: savedAt });
    // Unfinished changes don't tell who has entered their customer.
    if (!edited.createdBy && !edited.draftOf) changes.created_by = operator;
  }
  const isOwnDraft = edited.isDraft && !edited.draftOf;
  return isOwnDraft ? { ...changes, isDraft: false, ...NO_FORM } : changes;
}

/** Returns the entries that the save adds to the customer's visit history. */
function entriesOf(save: Save): VisitFields[] {
  const { form, baseline, edited, savedAt } = save;
  const isFirst = !edited || edited.isNew;
  const entries: VisitFields[] = [];
  if (!isFirst && baseline.status !== form.status) {
    const content = `客户状态：${baseline.status} → ${form.status}`;
    entries.push({ visitDate: savedAt, visitType: STATUS_ENTRY, content });
  }
  const content = ownNote(form, edited);
  // For a new customer, text taken over from a lead is a note, too, even if the user hasn't edited it.
  if (isFirst ? content || !edited?.isVisited : isNewNote(save)) {
    refuseSealedText(content);
    const isToday = !isFirst && form.visitDate === toLocalDateKey(savedAt);
    entries.push({ visitDate: isToday ? savedAt : form.visitDate, visitType: form.visitType, content });
  }
  return entries;
}

/** Returns the day planned for the next follow-up; undefined if it is unchanged or only suggested. */
const plannedDay = ({ form, entered }: Save): string | undefined =>
  ('followUpDate' in entered || 'followUpTime' in entered) && shouldShowFollowUpSchedule(form.status)
    ? form.followUpDate
    : undefined;

/** Returns what is saved along with the customer: files, the conversion of its lead, the link to its photo. */
function partsOf(save: Save): Part[] {
  const { sitePhotos, bills, contracts } = fileChanges(save);
  const { leadId, photoRecordId } = save.origin;
  // A new record contains its photos.
  const hasPhotos = 'site_photos' in recordChanges(save);
  const parts = [
    hasPhotos ? null : sitePhotosPart(sitePhotos),
    filesPart('bill', bills),
    filesPart('contract', contracts),
    leadId ? conversionPart(leadId, save.savedAt) : null,
    photoRecordId ? bindingPart(photoRecordId, nameOf(save.form)) : null,
  ];
  return parts.filter((part) => part !== null);
}

const VISIT_FAILED: Notice = {
  title: '拜访记录保存失败',
  message: '客户已保存，但本次拜访记录未能保存，请在客户详情中重新添加',
};

/**
 * Returns the message about a part that couldn't be saved. Null for a lead that couldn't be marked as
 * converted: its customer is complete without that.
 */
function noticeOf(failure: PartFailure): Notice | null {
  console.warn('[CustomerCreate]', failure.kind, failure.reason);
  switch (failure.kind) {
    case SITE_PHOTOS_PART:
      return {
        title: '照片上传失败',
        message: '现场照片未能上传到云端，已保留在本机，可稍后在客户详情补传',
      };
    case FILES_PART:
      return { title: '错误', message: filesProblem(failure) };
    case BINDING_PART:
      return {
        title: '照片绑定失败',
        message: '客户已保存，但未关联到拍照记录，请在拍照记录中手动绑定',
      };
    default:
      return null;
  }
}

/**
 * Tells whether the follow-up needs a calendar event: it has been changed, or is open and has none. If its
 * state can't be read in time, the calendar stays as it is.
 */
async function needsEvent({ form, edited }: Save, changes: CustomerFields): Promise<boolean> {
  if (!edited || 'follow_up_date' in changes) return true;
  if (!form.followUpDate || !shouldShowFollowUpSchedule(form.status)) return false;
  const id = edited.draftOf ?? edited.id;
  if (isSynced(await getCalendarSyncMap(), id)) return false;
  return withTimeout(readFollowUpState(id), FORM_WAIT_MS, 'no answer yet').then(
    (state) => state === 'open',
    () => false,
  );
}

/** Fields of the customer that its calendar event contains. */
const IN_EVENT = ['shopSignName', 'companyName', 'contactName', 'phone', 'address'] as const;

/** Updates the phone's calendar to match the next follow-up. Returns the success message. */
async function planFollowUp(
  id: string,
  { form, baseline, edited }: Save,
  visits: readonly VisitFields[],
  isEventNeeded: boolean,
): Promise<string> {
  const isSettled = visits.some((visit) => settlesFollowUp({ id, ...visit }, form.followUpDate));
  const hasSchedule = shouldShowFollowUpSchedule(form.status) && !isSettled;
  if (!isEventNeeded || !hasSchedule || !form.syncsCalendar || !form.followUpDate || !form.followUpTime) {
    if (!hasSchedule || isEventNeeded) await removeFollowUpEvent(id, edited?.calendarEventId);
    else if (IN_EVENT.some((field) => form[field] !== baseline[field]))
      await correctFollowUpEvent(eventFor(id, form, edited), edited?.calendarEventId);
    return edited ? '编辑成功' : '创建成功';
  }
  const isWritten = await writeEvent(id, form, edited).catch((error: unknown) => {
    console.warn('[CustomerCreate] 日历同步失败:', error);
    return false;
  });
  return isWritten ? '客户已保存，并同步到系统日历' : '客户已保存';
}

async function writeEvent(id: string, form: CustomerForm, edited: EditedCustomer | null): Promise<boolean> {
  if (!(await requestPermissionWithFallback())) return false;
  return (await syncFollowUpEvent(eventFor(id, form, edited), edited?.calendarEventId)).success;
}

function eventFor(id: string, given: CustomerForm, edited: EditedCustomer | null) {
  const form = withoutSealed(given);
  return {
    customerId: id,
    shopSignName: form.shopSignName.trim(),
    companyName: form.companyName.trim() || undefined,
    contactName: form.contactName.trim(),
    contactPhone: form.phone.trim() || undefined,
    address: form.address.trim() || undefined,
    followUpDate: form.followUpDate,
    followUpTime: form.followUpTime,
    notes: ownNote(form, edited) || form.content.trim() || undefined,
    status: form.status,
  };
}
