import { beforeEach, describe, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { calendarBook } from '@/platform/calendar/index.node';
import { documentDialog } from '@/platform/documentPicker/index.node';
import { readBase64, writeBytes } from '@/platform/fileSystem/index.node';
import { imageDialogs } from '@/platform/imagePicker/index.node';
import type { CustomerFields } from '@/records/base/types';
import {
  addLocalCustomer,
  flushPendingCustomerOps,
  getLocalCustomer,
  readLocalCustomersRaw,
  saveDraftCustomer,
} from '@/records/customers';
import { addLocalVisit } from '@/records/customers/visits';
import { KEPT_FILES_FOLDER } from '@/records/files/keptFiles';
import { isSynced } from '@/records/reminders/calendarSyncMap';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

import { CustomerDetail } from './CustomerDetail';
import { customerDetailView } from './detailView';
import { visitRows } from './visitRows';

const company = await companyForTests();
const SALESMAN = '13900000005';

const said: string[] = [];
const say = async (...texts: (string | undefined)[]) => {
  said.push(texts.filter(Boolean).join(' '));
  return true;
};
const alert = {
  showSuccess: say,
  showError: say,
  showWarning: say,
  showInfo: say,
} as unknown as AlertOperations;

beforeEach(async () => {
  resetMemoryCaches();
  said.length = 0;
  await setAppMode('offline');
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

async function opened(fields: CustomerFields) {
  const { id } = await addLocalCustomer({ shop_sign_name: '昆仑酒店', ...fields });
  const detail = new CustomerDetail({ id }, alert);
  await detail.load();
  await vi.waitFor(() => expect(detail.current().photos).not.toBeNull());
  const stored = async () => (await getLocalCustomer(id))!;
  const captions = () => detail.current().photos!.map(({ caption }) => caption);
  return { id, detail, stored, captions };
}

const PNG = 'iVBORw0KGgo=';
async function picked(...names: string[]) {
  imageDialogs.picks = names.map((name) => ({ uri: `file:///cache/${name}`, width: 10, height: 10 }));
  for (const { uri } of imageDialogs.picks) await writeBytes(uri, Buffer.from(PNG, 'base64'));
}

describe('site photos', () => {
  const kept = [
    { uri: 'https://a.example/uploads/back.jpg', name: '后门' },
    { uri: 'file:///photos/front.jpg', name: '正门' },
    'file:///photos/hall.jpg',
  ];
  it('can be added and deleted one by one', async () => {
    const { detail, stored, captions } = await opened({ site_photos: kept });
    expect(captions()).toEqual(['后门', '正门', '照片-3']);
    await detail.handleDeleteSitePhoto(detail.current().photos![1]!);
    await picked('new.PNG', 'other.jpg');
    await detail.handleAddSitePhoto();
    expect(said).toEqual(['添加成功 已添加 2 张照片']);
    const [back, hall, ...added] = (await stored()).site_photos as string[];
    expect([back, hall, added.length]).toEqual([kept[0], kept[2], 2]);
    // Photos are stored as files: inside the customer list they would make it too large to read.
    for (const photo of added) {
      expect(photo).toContain(KEPT_FILES_FOLDER);
      expect(await readBase64(photo)).toBe(PNG);
    }
    expect(captions()).toEqual(['后门', '照片-2', '照片-3', '照片-4']);
  });

  it('of a draft are stored outside the cache', async () => {
    await setAppMode('network');
    await signInOnPhone(company, SALESMAN);
    await saveDraftCustomer({ shop_sign_name: '昆仑酒店' });
    const [draft] = await readLocalCustomersRaw();
    const detail = new CustomerDetail({ id: draft!.id }, alert);
    await detail.load();
    await picked('new.png');
    await detail.handleAddSitePhoto();
    expect(detail.current().photos).toMatchObject([{ address: expect.stringContaining(KEPT_FILES_FOLDER) }]);
  });

  it("don't reappear briefly when two are deleted in quick succession", async () => {
    const { detail, captions } = await opened({ site_photos: kept });
    const counts: number[] = [];
    detail.subscribe(() => counts.push(captions().length));
    await Promise.all([
      detail.handleDeleteSitePhoto(detail.current().photos![0]!),
      detail.handleDeleteSitePhoto(detail.current().photos![0]!),
    ]);
    expect(counts).toEqual([2, 1, 1]);
  });

  it('start with the shop sign picture, which stays deleted once removed', async () => {
    const { detail, stored, captions } = await opened({ shop_sign_image: 'file:///sign.jpg' });
    expect(captions()).toEqual(['照片-1']);
    await picked('new.jpg');
    await detail.handleAddSitePhoto();
    expect((await stored()).site_photos).toHaveLength(2);
    await detail.handleDeleteSitePhoto(detail.current().photos![0]!);
    await detail.handleDeleteSitePhoto(detail.current().photos![0]!);
    expect(await stored()).toMatchObject({ site_photos: [], shop_sign_image: null });
    expect(captions()).toEqual([]);
  });

  it("are uploaded, and a refused photo isn't shown as added", async () => {
    await setAppMode('network');
    await signInOnPhone(company, SALESMAN);
    const { detail, stored, captions } = await opened({});
    await picked('one.png');
    await detail.handleAddSitePhoto();
    expect((await stored()).site_photos).toEqual([expect.stringContaining('/uploads/')]);

    await picked('two.png');
    company.faults.answer('POST /api/v1/customer-files', 403, { code: 403, msg: '管理员已关闭上传' });
    await detail.handleAddSitePhoto();
    expect(said.at(-1)).toBe('添加失败 添加照片失败，请重试');
    expect((await stored()).site_photos).toHaveLength(1);
    expect(captions()).toHaveLength(1);
  });

  it("added offline don't bring back a photo that a colleague has removed since", async () => {
    await setAppMode('network');
    await signInOnPhone(company, SALESMAN);
    const { id, detail } = await opened({ site_photos: ['/uploads/old.jpg'] });
    await company.offline();
    await picked('new.png');
    await detail.handleAddSitePhoto();
    await company.online();
    const path = `/api/v1/customers/${id}`;
    await company.as('13900000002').put(path, { sitePhotos: [] });
    await flushPendingCustomerOps();
    const { sitePhotos } = (await company.as(SALESMAN).get(path)).data;
    expect(sitePhotos).toEqual([expect.not.stringContaining('old.jpg')]);
  });
});

it('lists each added contract once, and reports a refused upload', async () => {
  await setAppMode('network');
  await signInOnPhone(company, SALESMAN);
  const { id, detail } = await opened({});
  const pick = async (name: string) => {
    await writeBytes(`file:///cache/${name}`, Buffer.from('%PDF-1.4'));
    documentDialog.picks = [{ uri: `file:///cache/${name}`, name, type: 'application/pdf', size: 8 }];
  };
  await pick('one.pdf');
  expect(await detail.addFile('contract', 'files')).toBe(true);
  await pick('two.pdf');
  await detail.addFile('contract', 'files');
  expect(detail.current().contracts!.map(({ file_name }) => file_name)).toEqual(['one.pdf', 'two.pdf']);

  company.faults.answer('POST /api/v1/customer-files', 403, { code: 403, msg: '管理员已关闭上传' });
  await pick('three.pdf');
  expect(await detail.addFile('contract', 'files')).toBe(false);
  expect(said.at(-1)).toBe('添加失败 管理员已关闭上传');
  const { data } = await company.as(SALESMAN).get(`/api/v1/customer-files?customerId=${id}&kind=contract`);
  expect(data).toHaveLength(2);
});

it('keeps a visit that could not be deleted, and shows the reason', async () => {
  await setAppMode('network');
  await signInOnPhone(company, SALESMAN);
  const { id, detail } = await opened({});
  await addLocalVisit(id, { visitType: '电话拜访', content: '问了电价' });
  await detail.load();
  const [visit] = detail.current().visits!;
  company.faults.refuse('GET');
  await detail.load();
  expect(detail.current()).toMatchObject({ customer: { id }, visits: [visit] });
  company.faults.refuse('DELETE /api/v1/customer-timeline');
  const deleting = detail.deleteVisit(visit!);
  expect(detail.current().isDeleting).toBe(true);
  await deleting;
  expect(detail.current().isDeleting).toBe(false);
  company.faults.clear();
  company.faults.answer('DELETE', 403, { code: 403, message: '没有权限' }, 1);
  await detail.deleteVisit(visit!);
  expect(said).toEqual(['删除失败 删除跟进记录失败，请重试', '删除失败 没有权限']);
  const release = company.faults.hold('GET');
  const deleted = detail.deleteVisit(visit!);
  await eventually(() => expect(detail.current().isDeleting).toBe(false));
  expect(detail.current().visits).toEqual([]);
  release();
  await deleted;
  expect(said.at(-1)).toBe('删除成功');
  expect(detail.current().visits).toEqual([]);
});

it('shows the follow-up as synced until its calendar event is really deleted', async () => {
  const { id, detail } = await opened({ follow_up_date: '2027-03-05', follow_up_time: '10:30' });
  const synced = () => isSynced(detail.current().calendar, id);
  expect(synced()).toBe(false);
  await detail.handleSyncCalendar();
  expect([synced(), calendarBook.events.size]).toEqual([true, 1]);
  calendarBook.failure = 'busy';
  await detail.handleDeleteCalendarEvent();
  expect([synced(), said.at(-1)]).toEqual([true, '删除失败 删除日历事件失败，请重试']);
  calendarBook.failure = null;
  await detail.handleDeleteCalendarEvent();
  expect([synced(), calendarBook.events.size]).toEqual([false, 0]);
});

it('lists visits oldest first, each with the status change it made', () => {
  const rows = visitRows([
    { id: 'c', visitDate: '2026-03-05', status: '我方已签约' },
    { id: 'a', visitDate: '2026-03-01', status: '有意向', visitType: '实地拜访' },
    { id: 'b', visitDate: '2026-03-02' },
    { id: '0' },
  ]);
  expect(
    rows.map(({ id, type, previous_status, customer_status }) => [
      id,
      type,
      previous_status,
      customer_status,
    ]),
  ).toEqual([
    ['0', '电话拜访', '初次接触', undefined],
    ['a', '实地拜访', undefined, '有意向'],
    ['b', '电话拜访', '有意向', undefined],
    ['c', '电话拜访', undefined, '我方已签约'],
  ]);
});

it("shows a pending visit after a restart while the other visits can't be loaded", async () => {
  await setAppMode('network');
  await signInOnPhone(company, SALESMAN);
  const { id } = (await company.as(SALESMAN).get('/api/v1/customers')).data.customers[0];
  await getLocalCustomer(id);
  company.faults.refuse(/./);
  await addLocalVisit(id, { content: '看了配电房' });
  resetMemoryCaches();
  const detail = new CustomerDetail({ id }, alert);
  await detail.load();
  expect(detail.current()).toMatchObject({
    customer: { id },
    visits: [{ content: '看了配电房', isWaiting: true, previous_status: undefined }],
    areVisitsRead: false,
  });
  await detail.deleteVisit(detail.current().visits![0]!);
  expect(detail.current().visits).toBeNull();
  await addLocalVisit(id, { content: '看了配电房' });
  company.faults.clear();
  await flushPendingCustomerOps();
  await detail.load();
  expect(detail.current()).toMatchObject({ areVisitsRead: true });
  expect(detail.current().visits!.filter(({ content }) => content === '看了配电房')).toHaveLength(1);
});

it('shows 0 only for the contract price and the share of green power', () => {
  const zeros = {
    latitude: 0,
    monthly_volume: 0,
    flat_price: '0',
    contract_price: 0,
    green_power_percent: 0,
  };
  expect(
    customerDetailView({ id: '1', ...zeros, needs_green_power: 'false', createdAt: '2026-03-01' }),
  ).toMatchObject({
    status: '待跟进',
    latitude: null,
    monthly_volume: null,
    flat_price: null,
    contract_price: 0,
    green_power_percent: 0,
    needs_green_power: false,
    created_at: '2026-03-01',
  });
});

it.each([
  [{ contract_price: 0.385 }, 'fixed'],
  [{ contract_price: 0.385, flat_price: 0.28 }, 'tou'],
  [{ pricing_mode: 'tou', contract_price: '0.385', flat_price: 0 }, 'fixed'],
  [{ pricing_mode: 'fixed', flat_price: 0.28 }, 'fixed'],
  [{ pricing_mode: 'tou' }, 'tou'],
  [{}, null],
])('shows the prices %o in the pricing mode %s', (prices, pricing_mode) => {
  expect(customerDetailView({ id: '1', ...prices })).toMatchObject({ pricing_mode });
});
