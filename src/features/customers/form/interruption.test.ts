import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { restartApp } from '@/core/testing';
import type { CustomerFile } from '@/records/base/types';

import type { FormChanges } from './customerFormState';
import type { FormParams } from './formStart';
import { COMPLETE, quiet } from './testing';

/** Returns modules and helpers of the app as started last. */
async function app() {
  const { keyValueFaults, storedEntries } = await import('@/platform/keyValue/index.node');
  const { openFormForTests } = await import('./testing');
  const customers = await import('@/records/customers');
  const { fileInfo, writeBytes } = await import('@/platform/fileSystem/index.node');
  const open = async (params: Partial<FormParams> = {}) => {
    const form = openFormForTests(params);
    await form.session.load();
    return form;
  };
  const picture = async (name: string) => {
    const uri = `file:///cache/${name}`;
    await writeBytes(uri, new TextEncoder().encode(name));
    return uri;
  };
  return { keyValueFaults, storedEntries, ...customers, open, picture, fileInfo };
}

type App = Awaited<ReturnType<typeof app>>;
type Form = Awaited<ReturnType<App['open']>>;

let first: App;
beforeEach(async () => {
  quiet();
  await restartApp();
  first = await app();
  first.storedEntries.set('app_mode', 'offline').set('userPhone', '13900000005');
});

afterEach(() => void vi.useRealTimers());

const bill = (file_uri: string): CustomerFile => ({
  ...{ id: 'b1', customer_id: '', file_name: '三月.jpg', file_uri, file_type: 'image', file_size: 4 },
  created_at: '2026-03-01T00:00:00.000Z',
});

it('restores an interrupted form once after the app was killed, with its files and latest picture', async () => {
  const { session, fields } = await first.open();
  fields.change({
    ...COMPLETE,
    phone: '13800138000',
    visitDate: '2026-03-04',
    sitePhotos: [await first.picture('door.jpg')],
    bills: [bill(await first.picture('bill.jpg'))],
  });
  void fields.addPicked('sitePhotos', new Promise(() => {}));
  await session.interrupt();
  expect(first.storedEntries.get('interrupted_forms')).not.toMatch(/13800138000|天山酒店|人民路|见到经理/);

  await restartApp();
  const after = await app();
  const { imageDialogs } = await import('@/platform/imagePicker/index.node');
  imageDialogs.pending = [{ uri: await after.picture('meter.jpg'), width: 1, height: 1 }];
  const { removeFile } = await import('@/platform/fileSystem/index.node');
  for (const name of ['door', 'bill']) await removeFile(`file:///cache/${name}.jpg`);
  const { removeUnusedFiles } = await import('@/records/files/keptFiles');
  await removeUnusedFiles();
  const { openFormForTests } = await import('./testing');
  // The user leaves and returns before the kept form is read.
  await openFormForTests().session.resume();
  const again = await after.open();
  await removeUnusedFiles();
  const { sitePhotos, bills, ...rest } = again.fields.current();
  expect(rest).toMatchObject({ ...COMPLETE, phone: '13800138000', visitDate: '2026-03-04' });
  expect([sitePhotos.length, bills.length]).toEqual([2, 1]);
  for (const file of [...sitePhotos, bills[0]!.file_uri])
    expect(await after.fileInfo(file)).toMatchObject({ exists: true });
  expect((await after.open()).fields.entered).toEqual({});
});

const MONDAY = '2026-03-02';
const WEDNESDAY = '2026-03-04';

it.each<[string, FormChanges, day: string, isTold: boolean]>([
  ['a name', { shopSignName: '天山' }, WEDNESDAY, true],
  ['a name and a note', { shopSignName: '天山', content: '见到经理' }, MONDAY, true],
  ['a photo', { sitePhotos: ['/uploads/door.jpg'] }, MONDAY, true],
  ['a name and a chosen date', { shopSignName: '天山', visitDate: MONDAY }, MONDAY, true],
  ['a picture taken while Android ended the app', {}, MONDAY, true],
  ['an open camera but no picture', {}, WEDNESDAY, false],
])(
  'a form left with %s and reopened two days later has the right visit date',
  async (_, typed, day, isTold) => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${MONDAY}T10:00`) });
    const begun = await first.open();
    begun.fields.change(typed);
    const isInCamera = Object.keys(typed).length === 0;
    if (isInCamera) void begun.fields.addPicked('sitePhotos', new Promise(() => {}));
    await begun.session.interrupt();
    await restartApp();
    vi.setSystemTime(new Date(`${WEDNESDAY}T10:00`));
    const after = await app();
    if (isInCamera && isTold) {
      const { imageDialogs } = await import('@/platform/imagePicker/index.node');
      imageDialogs.pending = [{ uri: await after.picture('door.jpg'), width: 1, height: 1 }];
    }
    const { registerToastListener } = await import('@/ui/feedback/toast');
    const toasts: unknown[] = [];
    registerToastListener(({ title, text }) => toasts.push([title, text?.includes('2026年3月2日')]));
    const { fields } = await after.open();
    expect(fields.current()).toMatchObject({ ...typed, visitDate: day });
    expect(toasts).toEqual(isTold ? [['已填入上次未保存的内容', day === MONDAY]] : []);
  },
);

it.each<[string, FormChanges, day: string]>([
  ['note', { content: '看了配电房' }, MONDAY],
  ['photo', { sitePhotos: ['/uploads/door.jpg'] }, WEDNESDAY],
])(
  'a restored form of an existing customer with a new %s has the right visit date, and no follow-up in the past',
  async (_, typed, visitDate) => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${MONDAY}T18:00`) });
    const { id } = await first.addLocalCustomer({ shop_sign_name: '天山酒店' });
    const { session, fields } = await first.open({ editId: id });
    fields.change({ ...typed, followUpDate: '2026-03-03' });
    await session.interrupt();
    await restartApp();
    vi.setSystemTime(new Date(`${WEDNESDAY}T08:00`));
    const restored = await (await app()).open({ editId: id });
    expect(restored.fields.current()).toMatchObject({ ...typed, visitDate, followUpDate: '' });
  },
);

it("restores what was typed in a customer's draft when the customer itself is edited", async () => {
  const { id } = await first.addLocalCustomer({ shop_sign_name: '天山酒店' });
  const begun = await first.open({ editId: id });
  begun.fields.change({ department: '工程部' });
  await begun.session.saveDraft();
  const draft = (await first.readLocalCustomersRaw()).find(({ draft_of }) => draft_of === id)!;
  const { session, fields } = await first.open({ editId: draft.id });
  fields.change({ wechat: 'liu88' });
  await session.interrupt();
  await restartApp();
  const restored = await (await app()).open({ editId: id });
  expect(restored.fields.current()).toMatchObject({ department: '工程部', wechat: 'liu88' });
});

it('restores what was typed in a draft after its customer was found deleted', async () => {
  const { id } = await first.addLocalCustomer({ shop_sign_name: '天山酒店' });
  const begun = await first.open({ editId: id });
  begun.fields.change({ ...COMPLETE, content: '' });
  await begun.session.saveDraft();
  await first.deleteLocalCustomer(id);
  const [draft] = await first.readLocalCustomersRaw();
  const { session, fields } = await first.open({ editId: draft!.id });
  await session.save();
  fields.change({ content: '见到经理' });
  await session.interrupt();
  await restartApp();
  const restored = await (await app()).open({ editId: draft!.id });
  expect(restored.fields.current()).toMatchObject({ content: '见到经理' });
});

it("restores a form begun from a photo, but not in another photo's form or after a data wipe", async () => {
  const photo = { fromPhoto: 'true', photoUri: 'file:///documents/photos/a.jpg', photoRecordId: 'a' };
  const begun = await first.open({ ...photo, address: '喀什市人民路', latitude: '39.4', longitude: '76' });
  begun.fields.change({ shopSignName: '天山酒店' });
  await begun.session.interrupt();
  await restartApp();
  const { open } = await app();
  expect((await open({ ...photo, photoRecordId: 'b' })).fields.entered).toEqual({});
  await (await open()).session.interrupt();
  const { session, fields } = await open();
  const place = { address: '喀什市人民路', region: '喀什市', latitude: 39.4 };
  expect(fields.current()).toMatchObject({
    ...place,
    shopSignName: '天山酒店',
    sitePhotos: [photo.photoUri],
  });
  await session.interrupt();
  const { wipeLocalData } = await import('@/records/upkeep/localWipe');
  await wipeLocalData('customers');
  expect((await open()).fields.entered).toEqual({});
});

it.each<[string, (form: Form) => Promise<unknown>]>([
  ['has returned to it', ({ session }) => session.resume()],
  ['was signed out, which saved it as a draft', ({ session }) => session.keepEntries()],
])("an interrupted form isn't restored if its user %s", async (_, act) => {
  const form = await first.open();
  form.fields.change(COMPLETE);
  await form.session.interrupt();
  await act(form);
  await restartApp();
  expect((await (await app()).open()).fields.entered).toEqual({});
});

it('restores the follow-up suggested by a status that was then changed back', async () => {
  const { session, fields } = await first.open();
  fields.change({ shopSignName: '天山酒店' });
  for (const status of ['有意向', '待跟进']) session.chooseStatus(status);
  const { followUpDate, followUpTime } = fields.current();
  expect(followUpDate).not.toBe('');
  await session.interrupt();
  await restartApp();
  expect((await (await app()).open()).fields.current()).toMatchObject({ followUpDate, followUpTime });
});

it('keeps the notes and photos of an unnamed customer when the session ends', async () => {
  const { session, fields } = await first.open();
  fields.change({ content: '变压器在后院', sitePhotos: [await first.picture('door.jpg')] });
  await session.keepEntries();
  const again = await first.open();
  expect(again.fields.entered).toMatchObject({ content: '变压器在后院', sitePhotos: [expect.any(String)] });
});

it('restores the form if the app is killed during the duplicate question', async () => {
  await first.addLocalCustomer({ shop_sign_name: COMPLETE.shopSignName });
  const { session, fields } = await first.open();
  fields.change(COMPLETE);
  void session.save();
  await expect.poll(() => session.current().phase).toBe('asking');
  await session.interrupt();
  await restartApp();
  expect((await (await app()).open()).fields.current()).toMatchObject(COMPLETE);
});

it('keeps an interrupted form only if the save running in the background fails', async () => {
  const { open, keyValueFaults, storedEntries } = first;
  for (const isFailing of [true, false]) {
    const { session, fields } = await open();
    fields.change({ ...COMPLETE, status: '无意向' });
    keyValueFaults.fail = (action, key) => isFailing && action === 'set' && key === 'local_customers';
    const saving = session.save();
    await session.interrupt();
    await saving;
    keyValueFaults.fail = null;
    const kept = () => (storedEntries.get('interrupted_forms') ?? '[]') !== '[]';
    await expect.poll(kept).toBe(isFailing);
    // The success message is still showing.
    await session.interrupt();
    expect(kept()).toBe(isFailing);
    await session.resume();
  }
});

it("a restored form doesn't overwrite newer changes to the customer", async () => {
  const { open, addLocalCustomer, updateLocalCustomer } = first;
  const { id } = await addLocalCustomer({
    ...{ shop_sign_name: '天山酒店', status: '待跟进', address: '人民路', latitude: 39, longitude: 76 },
    site_photos: ['/uploads/a.jpg', '/uploads/b.jpg'],
  });
  const { session, fields } = await open({ editId: id });
  const typed: FormChanges = {
    department: '工程部',
    wechat: 'wx',
    address: '胜利路',
    latitude: null,
    longitude: null,
  };
  fields.change(({ sitePhotos }) => ({ ...typed, sitePhotos: [sitePhotos[1]!, '/uploads/d.jpg'] }));
  await session.interrupt();
  await updateLocalCustomer(id, {
    ...{ address: '解放路', latitude: 38, department: '市场部' },
    site_photos: ['/uploads/a.jpg', '/uploads/b.jpg', '/uploads/c.jpg'],
  });
  await restartApp();
  const again = await (await app()).open({ editId: id });
  expect(again.fields.current()).toMatchObject({
    ...{ department: '市场部', wechat: 'wx', address: '解放路', latitude: 38, longitude: 76 },
    sitePhotos: ['/uploads/b.jpg', '/uploads/c.jpg', '/uploads/d.jpg'],
  });
});

it('a restored note stands below what has been noted since, unless it is there already', async () => {
  const { open, addLocalCustomer, addLocalVisit, updateLocalCustomer } = first;
  const ids: string[] = [];
  const call = { visitDate: MONDAY, visitType: '电话拜访' };
  for (const [remark, content] of [
    ['', '年底再谈'],
    ['老客户', '年底再谈\n老客户'],
    ['大客户', '年底再谈'],
    ['新客户', '新客户\n年底再谈'],
  ]) {
    const { id } = await addLocalCustomer({ shop_sign_name: `天山酒店${ids.length}`, remark });
    // The same was noted at the last visit, which the form shows in place of a missing remark.
    if (!remark) await addLocalVisit(id, { ...call, content });
    const { session, fields } = await open({ editId: id });
    fields.change({ content });
    await session.interrupt();
    ids.push(id);
  }
  const [visited, corrected, replaced, saved] = ids as [string, string, string, string];
  await addLocalVisit(visited, { ...call, content: '要合同，年底再谈' });
  await updateLocalCustomer(corrected, { remark: '老客户，很忙' });
  await updateLocalCustomer(replaced, { remark: '大客户，很忙' });
  await updateLocalCustomer(saved, { remark: '新客户\n年底再谈' });
  await restartApp();
  const again = await app();
  const notes: string[] = [];
  for (const editId of ids) notes.push((await again.open({ editId })).fields.current().content);
  expect(notes).toEqual([
    expect.stringMatching(/^\[.*要合同，年底再谈\n年底再谈$/s),
    '老客户，很忙\n年底再谈',
    '大客户，很忙\n年底再谈',
    '新客户\n年底再谈',
  ]);
});
