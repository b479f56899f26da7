import { trackNoteUsage } from '@/core/fields/quickNotes';
import { withTimeout } from '@/core/lib/async';
import { geocode } from '@/features/maps';
import { removeFollowUpEvent, requestPermissionWithFallback, syncFollowUpEvent } from '@/features/reminders';
import { isEncrypted } from '@/records/base/piiCrypto';
import { refuseSealedText } from '@/records/base/sealedText';
import type { CustomerFields, VisitFields } from '@/records/base/types';
import { clearCustomerDraft, saveVisitedCustomer } from '@/records/customers';
import { changeCustomerFiles } from '@/records/files/customerFiles';
import { keptAddresses } from '@/records/files/keptFiles';
import { conversionPart } from '@/records/leads';
import { bindCustomerToPhoto } from '@/records/photos';
import { shouldShowFollowUpSchedule } from '@/records/vocabulary/vocabularies';

import { type CustomerForm, customerFrom } from '../customerFormState';
import {
  type EditedCustomer,
  type FormOrigin,
  isNewNote,
  isShownHistory,
  without,
  withOwnNote,
} from '../openForm';

/** Everything that a save has to do, in its order. The form shows what came of it. */

export interface SaveOrder {
  form: CustomerForm;
  /** Null for a new customer. */
  edited: EditedCustomer | null;
  origin: FormOrigin;
  /** Who saves; may be the empty text. */
  operator: string;
  /** The user has seen that there are similar customers and wants this one too. */
  acknowledgeDuplicate?: boolean;
}

export interface Notice {
  title: string;
  message: string;
}

export interface SaveResult {
  id: string;
  /** What could not be done beside the customer itself. */
  failures: Notice[];
  /** For the end. */
  message: string;
}

/** A save does not wait longer than this for a position that the customer can do without. */
const POSITION_MS = 8_000;

/** Fails when the customer could not be stored; then nothing is. */
export async function saveCustomerForm(order: SaveOrder): Promise<SaveResult> {
  const sitePhotos = await keptAddresses(order.form.sitePhotos);
  const form = await withPosition({ ...withOwnNote(order.form, order.edited), sitePhotos });
  const save = { ...order, form, savedAt: new Date().toISOString(), failures: [] as Notice[] };
  const id = await (order.edited ? changeCustomer(save, order.edited) : addCustomer(save));
  void clearCustomerDraft();
  await storeFiles(id, save);
  await markLead(id, save);
  await bindPhoto(id, save);
  return { id, failures: save.failures, message: await planFollowUp(id, save) };
}

interface Save extends SaveOrder {
  savedAt: string;
  failures: Notice[];
}

/** Looks the address up when nobody knows where it is. */
export async function withPosition(form: CustomerForm): Promise<CustomerForm> {
  const address = form.address.trim();
  if (!address || isEncrypted(address) || (form.latitude && form.longitude)) return form;
  try {
    const found = await withTimeout(geocode(address), POSITION_MS, 'no answer in time');
    return found ? { ...form, latitude: found.lat, longitude: found.lng } : form;
  } catch (error) {
    console.warn('[CustomerCreate] Auto geocode failed:', error);
    return form;
  }
}

function addCustomer(save: Save): Promise<string> {
  const { form, operator, acknowledgeDuplicate } = save;
  const fields = {
    ...customerFrom(form),
    shop_sign_image: null,
    created_by: operator,
    ...(acknowledgeDuplicate && { acknowledgeDuplicate }),
  };
  return store(null, fields, [firstVisit(save)], save);
}

function changeCustomer(save: Save, edited: EditedCustomer): Promise<string> {
  const { form, operator, savedAt } = save;
  const changes: CustomerFields = {
    ...customerFrom(form),
    created_by: edited.createdBy || operator,
    last_edited_by: operator,
    last_edited_at: savedAt,
    isDraft: false,
    ...(edited.isDraft && { draft_rest: null }),
  };
  if (isShownHistory(form, edited)) delete changes.remark;
  if (!arePhotosChanged(save)) delete changes.site_photos;
  if (edited.isNew) return store(edited.id, changes, [firstVisit(save)], save);

  const entries: Entry[] = [];
  if (edited.status && edited.status !== form.status) {
    const content = `客户状态：${edited.status} → ${form.status}`;
    entries.push({
      visit: { visitDate: savedAt, visitType: '状态', content },
      logText: '[CustomerCreate] 记录状态变更失败:',
    });
  }
  if (isNewNote(form, edited)) entries.push(note(save, savedAt, '[CustomerCreate] 记录备注跟进失败:'));
  return store(edited.id, changes, entries, save);
}

/** What the customer's history gains by the save. */
interface Entry {
  visit: VisitFields;
  logText: string;
  /** In the user's own words: the user hears of it when it could not be stored. */
  isTyped?: boolean;
}

function note({ form: { visitType, content } }: Save, visitDate: string, logText: string): Entry {
  refuseSealedText(content);
  return { visit: { visitDate, visitType, content: content.trim() }, logText, isTyped: true };
}

const firstVisit = (save: Save): Entry =>
  note(save, save.form.visitDate, '[CustomerCreate] Failed to save first visit:');

/** Answers the customer's id. */
async function store(
  id: string | null,
  fields: CustomerFields,
  entries: readonly Entry[],
  { form, operator, failures }: Save,
): Promise<string> {
  const visits = entries.map(({ visit }) => ({ ...visit, created_by: operator, status: form.status }));
  const saved = await saveVisitedCustomer(id, fields, visits);
  if (!saved) throw new Error('未找到该客户数据');
  for (const [index, { logText, isTyped }] of entries.entries()) {
    if (isTyped) void trackNoteUsage(form.content);
    const result = saved.visits[index];
    if (result?.status !== 'rejected') continue;
    console.warn(logText, result.reason);
    const message = '客户已保存，但本次拜访记录未能保存，请在客户详情中重新添加';
    if (isTyped) failures.push({ title: '拜访记录保存失败', message });
  }
  return saved.customer.id;
}

const isSameList = (one: readonly string[], other: readonly string[]): boolean =>
  one.length === other.length && one.every((entry, index) => entry === other[index]);

/** A list that the user left alone may have been changed elsewhere meanwhile. Of a draft, all is still to be written. */
const arePhotosChanged = ({ form, edited }: Save): boolean =>
  !edited || edited.isDraft || !isSameList(form.sitePhotos, edited.sitePhotos);

async function storeFiles(id: string, { form, edited, failures }: Save): Promise<void> {
  const lists = [
    { kind: 'bill', present: form.bills, loaded: edited?.bills ?? [] },
    { kind: 'contract', present: form.contracts, loaded: edited?.contracts ?? [] },
  ] as const;
  for (const { kind, present, loaded } of lists) {
    const [added, removed] = [without(present, loaded), without(loaded, present)];
    if (added.length + removed.length === 0) continue;
    await changeCustomerFiles(id, kind, { added, removed }).catch((error: Error) => {
      console.warn('[CustomerCreate] 附件保存失败:', error);
      failures.push({ title: '错误', message: error.message });
    });
  }
}

async function markLead(id: string, { origin: { leadId }, savedAt }: Save): Promise<void> {
  if (!leadId) return;
  await saveVisitedCustomer(id, {}, [], { parts: [conversionPart(leadId, savedAt)] }).catch(
    (error: unknown) => console.warn('[ConvertFrom] failed to mark converted:', error),
  );
}

async function bindPhoto(id: string, { form, origin, failures }: Save): Promise<void> {
  const { photoRecordId } = origin;
  if (!photoRecordId) return;
  const names = [form.shopSignName, form.companyName, form.contactName].map((name) => name.trim());
  if (await bindCustomerToPhoto(photoRecordId, id, names.find(Boolean) ?? '未命名客户')) return;
  failures.push({
    title: '照片绑定失败',
    message: '客户已保存，但未关联到拍照记录，请在拍照记录中手动绑定',
  });
}

/** Brings the phone's calendar in line with the agreed follow-up and answers what to tell at the end. */
async function planFollowUp(id: string, { form, edited }: Save): Promise<string> {
  const hasSchedule = shouldShowFollowUpSchedule(form.status);
  if (!hasSchedule || !form.syncsCalendar || !form.followUpDate || !form.followUpTime) {
    if (!hasSchedule) await removeFollowUpEvent(id, edited?.calendarEventId);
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
  const event = {
    customerId: id,
    shopSignName: form.shopSignName.trim(),
    companyName: form.companyName.trim() || undefined,
    contactName: form.contactName.trim(),
    contactPhone: form.phone.trim() || undefined,
    address: form.address.trim() || undefined,
    followUpDate: form.followUpDate,
    followUpTime: form.followUpTime,
    notes: form.content.trim() || undefined,
    status: form.status,
  };
  return (await syncFollowUpEvent(event, edited?.calendarEventId)).success;
}
