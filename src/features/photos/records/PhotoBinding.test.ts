import { beforeEach, describe, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { readSitePhotos } from '@/records/base/sitePhotos';
import { dayOf } from '@/records/base/times';
import {
  addLocalCustomer,
  addLocalVisit,
  deleteLocalCustomer,
  flushPendingCustomerOps,
  getLocalCustomerById,
  getLocalVisits,
  saveDraftCustomer,
  updateLocalCustomer,
} from '@/records/customers';
import { getPhotoRecords, type PhotoRecord } from '@/records/photos';

import { notedAlerts, photoRecord, storedPhoto } from '../testing';
import { makeUpVisit } from './bindingEffects';
import { PhotoBinding } from './PhotoBinding';

const company = await companyForTests();

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

function screen(answer?: Parameters<typeof notedAlerts>[0]) {
  const { alert, said } = notedAlerts(answer);
  const push = vi.fn();
  const binding = new PhotoBinding({ alert, push, loadRecords: async () => {} });
  async function bind(customerId: string, fields?: Partial<PhotoRecord>) {
    const { id } = await storedPhoto(fields);
    await binding.handleBindCustomer((await getPhotoRecords()).find((record) => record.id === id)!);
    await Promise.all([binding.choose(customerId), binding.choose(customerId)]);
  }
  return { binding, bind, said, push };
}

const at = (time: string) => ({ timestamp: new Date(`2026-03-02T${time}`).toISOString() });

describe.each(['offline', 'network'])('in the %s edition', (edition) => {
  beforeEach(() => (edition === 'offline' ? setAppMode('offline') : signInOnPhone(company, '13900000005')));

  it('binding a photo changes only what the user confirms, and keeps edits made meanwhile', async () => {
    const { id } = await addLocalCustomer({
      shop_sign_name: '昆仑甲',
      address: '老街',
      latitude: 38,
      longitude: 77,
    });
    const { bind, said } = screen(async (title) => {
      if (title !== '覆盖地址') return true;
      await updateLocalCustomer(id, { remark: '刚写的', site_photos: ['https://example.com/a.jpg'] });
      return false;
    });
    await bind(id);
    expect(said.map((text) => text.split(':')[0])).toEqual(['绑定客户', '覆盖地址', '覆盖坐标', '绑定成功']);
    const customer = await getLocalCustomerById(id);
    expect(customer).toMatchObject({ address: '老街', latitude: 39.47, longitude: 75.99, remark: '刚写的' });
    const photo = (await getPhotoRecords()).find(({ boundCustomerId }) => boundCustomerId === id);
    expect(photo).toMatchObject({ boundCustomerName: '昆仑甲' });
    expect(readSitePhotos(customer!.site_photos)).toEqual(['https://example.com/a.jpg', photo!.photoUri]);
  });

  it('photos taken on one local day add a single visit on that day', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '天池乙' });
    const { bind, said } = screen();
    await bind(id, at('07:30'));
    expect(said.at(-1)).toBe('绑定成功: 照片已关联到「天池乙」，已按拍摄日补一条拜访记录');
    await bind(id, at('10:00'));
    expect(said.at(-1)).toBe('绑定成功: 照片已关联到「天池乙」（该客户当天已有拜访记录，本次不重复计）');
    const days = (await getLocalVisits(id)).map(({ visitDate }) => dayOf(visitDate));
    expect(days).toEqual([dayOf(at('07:30').timestamp)]);
  });

  it('adds no visit if the photographer recorded one that day, nor asks about an equal address', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '天池丙', address: '人民东路' });
    const visit = {
      visitDate: '2026-03-02',
      visitType: '实地拜访',
      content: '看了配电房',
      created_by: '王磊',
    };
    await addLocalVisit(id, visit);
    const { bind, said } = screen();
    await bind(id, { ...at('10:00'), uploaderName: '王磊' });
    expect(said.map((text) => text.split(':')[0])).toEqual(['绑定客户', '绑定成功']);
    expect(await getLocalVisits(id)).toHaveLength(1);
    // A colleague was there too.
    expect(await makeUpVisit(id, photoRecord({ ...at('11:00'), uploaderName: '李娜' }))).toBe(true);
  });
});

describe('with the backend', () => {
  beforeEach(() => signInOnPhone(company, '13900000005'));

  it('binding a photo to a draft customer leaves it a draft', async () => {
    await saveDraftCustomer({ id: 'draft_1', shop_sign_name: '草稿' });
    const { binding, bind, said, push } = screen();
    await bind('draft_1');
    expect(await getLocalCustomerById('draft_1')).toMatchObject({ isDraft: true, address: '人民东路' });
    await binding.handleAddVisit((await getPhotoRecords())[0]!);
    await binding.choose('draft_1');
    expect(said.at(-1)).toMatch(/^打开失败: 该客户还是暂存/);
    expect(push).not.toHaveBeenCalled();
  });

  it("uses a photo's position only if it is accurate enough", async () => {
    const place = { latitude: 39.47, longitude: 75.99 };
    const { id: customerId } = await addLocalCustomer({ shop_sign_name: '天缘', ...place });
    const { binding, push } = screen();
    for (const accuracy of [10, 400]) {
      const { id } = await storedPhoto({ ...place, latitude: 39.475, accuracy });
      await binding.handleAddVisit((await getPhotoRecords()).find((photo) => photo.id === id)!);
      await binding.choose(customerId);
    }
    expect(push.mock.calls.map(([, { photoLat }]) => photoLat)).toEqual(['39.475', '']);
    const { bind, said } = screen();
    await bind(customerId, { ...place, latitude: 39.475, accuracy: 800 });
    expect(said.map((text) => text.split(':')[0])).toEqual(['绑定客户', '绑定成功']);
    const listed = await addLocalCustomer({ shop_sign_name: '天缘药房', address: '疏勒县人民路1号' });
    await bind(listed.id, { ...place, accuracy: 800 });
    expect((await getLocalCustomerById(listed.id))?.latitude ?? null).toBeNull();
  });

  it('a binding made without signal stays pending and is sent only once', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '天池丁' });
    const { bind, said } = screen((title) => {
      if (title === '绑定客户') company.faults.refuse(/./);
      return true;
    });
    await bind(id);
    expect(said.at(-1)).toBe('绑定成功: 照片已关联到「天池丁」，已按拍摄日补一条拜访记录');
    company.faults.clear();
    expect(await flushPendingCustomerOps()).toMatchObject({ failed: 0 });
    const { data } = await company.as('13900000005').get(`/api/v1/customers/${id}`);
    expect(data).toMatchObject({ address: '人民东路', sitePhotos: [expect.any(String)] });
    expect(await getLocalVisits(id)).toHaveLength(1);
  });

  it.each([
    ['POST /api/v1/photo-records', /^绑定失败/, true],
    ['PUT /api/v1/customers', /^绑定成功.*，但客户资料未能更新$/, false],
  ])('when %s is refused the user is told', async (request, message, staysOpen) => {
    const { id } = await addLocalCustomer({ shop_sign_name: `拒绝${staysOpen}` });
    const { binding, bind, said } = screen((title) => {
      if (title === '绑定客户') company.faults.answer(request, 403, { code: 403, msg: '没有权限' });
      return true;
    });
    await bind(id);
    expect(said.at(-1)).toMatch(message);
    expect(binding.current().target !== null).toBe(staysOpen);
  });
});

it('binds the photo of a deleted customer to the one that was entered again', async () => {
  await setAppMode('offline');
  const { id: oldId } = await addLocalCustomer({ shop_sign_name: '旧' });
  const { id } = await addLocalCustomer({ shop_sign_name: '新' });
  const { binding, bind, push } = screen();
  const photoOf = async (id: string) =>
    (await getPhotoRecords()).find(({ boundCustomerId }) => boundCustomerId === id)!;
  await bind(oldId);
  const photo = await photoOf(oldId);
  await binding.openCustomer(photo);
  expect(push).toHaveBeenCalledExactlyOnceWith('/customer-detail', { id: oldId });
  await deleteLocalCustomer(oldId);
  await binding.openCustomer(photo);
  await binding.choose(id);
  expect(await photoOf(id)).toMatchObject({ id: photo.id, boundCustomerName: '新' });
});

it('dates a visit and a new customer by when the photo was taken, not uploaded', async () => {
  await setAppMode('offline');
  const { binding, push } = screen((title) => title !== '这张照片已关联客户');
  const photo = photoRecord({ ...at('07:30'), boundCustomerId: 'c1' });
  await binding.handleAddVisit(photo);
  await binding.choose('c2');
  await binding.handleNewCustomer(photo);
  expect(push.mock.calls).toMatchObject([
    ['/customer-followup', { id: 'c2', photoVisitDate: '2026-03-02', photoAlreadyBound: 'true' }],
    ['/customer-create', { photoCaptureDate: photo.timestamp, photoRecordId: photo.id }],
  ]);
});
