import { trackNoteUsage } from '@/core/fields/quickNotes';
import { withTimeout } from '@/core/lib/async';
import { addressInRegion, geocode } from '@/features/maps';
import { removeFollowUpEvent, requestPermissionWithFallback, syncFollowUpEvent } from '@/features/reminders';
import { isEncrypted } from '@/records/base/piiCrypto';
import type { ListChange } from '@/records/base/changes';
import { withoutSealed, refuseSealedText } from '@/records/base/sealedText';
import { writeSitePhotos } from '@/records/base/sitePhotos';
import type { CustomerFields, VisitFields } from '@/records/base/types';
import { clearCustomerDraft, saveVisitedCustomer, updateLocalCustomer } from '@/records/customers';
import { changeCustomerFiles, uploadSitePhotosToServer } from '@/records/files/customerFiles';
import { keptAddresses } from '@/records/files/keptFiles';
import { changeCustomerSitePhotos } from '@/records/files/sitePhotoChanges';
import { updateLocalOutcallCustomer } from '@/records/leads';
import { bindCustomerToPhoto, resolvePhotoUri } from '@/records/photos';
import { shouldShowFollowUpSchedule } from '@/records/vocabulary/vocabularies';

import { type CustomerForm, regionOf } from '../customerFormState';
import { type EditedCustomer, type FormOrigin, ownNote } from '../openForm';
import { fileChanges, type FormChange, isNewNote, recordChanges } from './changes';

/** Everything that a save has to do, in its order. The form shows what came of it. */

export interface SaveOrder extends FormChange {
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
  const form = await withPosition({ ...order.form, sitePhotos });
  const save = { ...order, form, savedAt: new Date().toISOString(), failures: [] as Notice[] };
  const id = await (order.edited ? changeCustomer(save, order.edited) : addCustomer(save));
  void clearCustomerDraft();
  await sendPhotos(id, save);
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
    const found = await withTimeout(
      geocode(addressInRegion(address, regionOf(form))),
      POSITION_MS,
      'no answer in time',
    );
    return found ? { ...form, latitude: found.lat, longitude: found.lng } : form;
  } catch (error) {
    console.warn('[CustomerCreate] Auto geocode failed:', error);
    return form;
  }
}

function addCustomer(save: Save): Promise<string> {
  const fields = {
    ...recordChanges(save),
    shop_sign_image: null,
    created_by: save.operator,
    ...(save.acknowledgeDuplicate && { acknowledgeDuplicate: true }),
  };
  return store(null, fields, [firstVisit(save)], save);
}

async function changeCustomer(save: Save, edited: EditedCustomer): Promise<string> {
  const { form, untouched, operator, savedAt } = save;
  const changes = recordChanges(save);
  if (Object.keys(changes).length > 0) {
    Object.assign(changes, { last_edited_by: operator, last_edited_at: savedAt });
    if (!edited.createdBy) changes.created_by = operator;
  }
  if (edited.isDraft) Object.assign(changes, { isDraft: false, draft_rest: null });
  if (edited.isNew) return store(edited.id, changes, [firstVisit(save)], save);

  const entries: Entry[] = [];
  if (untouched.status !== form.status) {
    const content = `客户状态：${untouched.status} → ${form.status}`;
    entries.push({
      visit: { visitDate: savedAt, visitType: '状态', content },
      logText: '[CustomerCreate] 记录状态变更失败:',
    });
  }
  if (isNewNote(save)) entries.push(note(save, savedAt, '[CustomerCreate] 记录备注跟进失败:'));
  const isChanged = Object.keys(changes).length + entries.length > 0;
  return isChanged ? store(edited.id, changes, entries, save) : edited.id;
}

/** What the customer's history gains by the save. */
interface Entry {
  visit: VisitFields;
  logText: string;
  /** In the user's own words: the user hears of it when it could not be stored. */
  isTyped?: boolean;
}

function note({ form, edited }: Save, visitDate: string, logText: string): Entry {
  const content = ownNote(form, edited);
  refuseSealedText(content);
  return { visit: { visitDate, visitType: form.visitType, content }, logText, isTyped: true };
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
  for (const [index, { visit, logText, isTyped }] of entries.entries()) {
    if (isTyped) void trackNoteUsage(visit.content ?? '');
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

async function sendPhotos(id: string, save: Save): Promise<void> {
  const { sitePhotos } = save.form;
  try {
    const isWhole = 'site_photos' in recordChanges(save);
    const failed = await (isWhole
      ? sendPhotoList(id, sitePhotos)
      : changePhotoList(id, sitePhotos, fileChanges(save).sitePhotos));
    if (failed.length === 0) return;
  } catch (error) {
    console.warn('[CustomerCreate] 现场照片上传失败:', error);
  }
  save.failures.push({
    title: '照片上传失败',
    message: '现场照片未能上传到云端，已保留在本机，可稍后在客户详情补传',
  });
}

/** Of photos that the record names already. Answers those that could not be uploaded. */
async function sendPhotoList(id: string, sitePhotos: readonly string[]): Promise<readonly string[]> {
  if (sitePhotos.length === 0) return [];
  const { addresses, failed } = await uploadSitePhotosToServer(id, sitePhotos.map(resolvePhotoUri));
  if (!isSameList(addresses, sitePhotos)) {
    await updateLocalCustomer(id, { site_photos: writeSitePhotos(addresses) });
  }
  return failed;
}

async function changePhotoList(
  id: string,
  sitePhotos: readonly string[],
  change: ListChange<string>,
): Promise<readonly string[]> {
  if (change.added.length + change.removed.length === 0) return [];
  try {
    return await changeCustomerSitePhotos(id, change);
  } catch (error) {
    // The list cannot be read: better the one that the user has seen than none.
    await updateLocalCustomer(id, { site_photos: writeSitePhotos(sitePhotos) });
    throw error;
  }
}

async function storeFiles(id: string, save: Save): Promise<void> {
  const { bills, contracts } = fileChanges(save);
  const lists = [
    { kind: 'bill', change: bills },
    { kind: 'contract', change: contracts },
  ] as const;
  for (const { kind, change } of lists) {
    if (change.added.length + change.removed.length === 0) continue;
    await changeCustomerFiles(id, kind, change).catch((error: Error) => {
      console.warn('[CustomerCreate] 附件保存失败:', error);
      save.failures.push({ title: '错误', message: error.message });
    });
  }
}

async function markLead(id: string, { origin: { leadId }, savedAt }: Save): Promise<void> {
  if (!leadId) return;
  await updateLocalOutcallCustomer(leadId, { converted_to: id, converted_at: savedAt }).catch(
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

async function writeEvent(id: string, given: CustomerForm, edited: EditedCustomer | null): Promise<boolean> {
  if (!(await requestPermissionWithFallback())) return false;
  const form = withoutSealed(given);
  const event = {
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
  return (await syncFollowUpEvent(event, edited?.calendarEventId)).success;
}
