import { beforeEach, expect, it, vi } from 'vitest';

import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { addLocalCustomer, flushPendingCustomerOps, getLocalVisits } from '@/records/customers';
import { registerToastListener } from '@/ui/feedback/toast';

import { VisitSession } from './VisitSession';

const company = await companyForTests();
const SALESMAN = '13900000005';
const UPLOADED = expect.stringMatching(/^\/uploads\//);

const said: unknown[] = [];
registerToastListener(({ title, text }) => said.push([title, text].filter(Boolean).join('：')));

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  said.length = 0;
  company.setSetting('upload_enabled', true);
  resetMemoryCaches();
  await signInOnPhone(company, SALESMAN);
});

/** Returns a picture as a screen holds it after taking it. `last` is its last byte and makes it unique. */
const picture = (last: number, bytes = 20): string => {
  const jpeg = Buffer.alloc(bytes);
  jpeg.set([0xff, 0xd8, 0xff, 0xe0]);
  jpeg[bytes - 1] = last;
  return `data:image/jpeg;base64,${jpeg.toString('base64')}`;
};

async function opened(customerId: string, visitId?: string) {
  const screen = {
    alert: { showConfirm: async () => true },
    back: vi.fn(),
    isShown: () => true,
    reveal: () => {},
    scrollToLegalPerson: () => {},
  };
  const session = new VisitSession({ id: customerId, ...(visitId && { visitId, mode: 'edit' }) }, screen);
  await session.load();
  return { session, screen, fields: session.fields };
}

const HOTEL = {
  contact_name: '刘洋',
  phone: '13800138000',
  status: '无意向',
  address: '人民东路 1 号',
  latitude: 39.47,
  longitude: 75.99,
  monthly_volume: 12,
};
const newCustomer = async (shop_sign_name: string): Promise<string> =>
  (await addLocalCustomer({ ...HOTEL, shop_sign_name })).id;

const picturesOf = async (customerId: string) => {
  const path = `/api/v1/customer-timeline?customer_id=${customerId}`;
  const { data } = await company.as(SALESMAN).get(path);
  return (data as { mediaUrls: string[] }[]).map(({ mediaUrls }) => mediaUrls);
};

it('uploads the pictures of new visits, and those of older visits when they are edited', async () => {
  const id = await newCustomer('图片客户');
  const older = { customerId: id, type: '实地拜访', content: '旧版', mediaUrls: [picture(1)] };
  await company.as(SALESMAN).post('/api/v1/customer-timeline', older);
  const [visit] = await getLocalVisits(id);
  expect(visit!.images).toEqual([picture(1)]);

  const edit = await opened(id, visit!.id);
  edit.fields.change({ sitePhotos: [...edit.fields.current().sitePhotos, picture(2)] });
  await edit.session.handleSave();
  expect(said).toEqual(['跟进记录已保存']);
  await eventually(async () => expect(await picturesOf(id)).toEqual([[UPLOADED, UPLOADED]]));

  const { session, fields } = await opened(id);
  fields.change({ content: '新版', sitePhotos: [picture(3), picture(4), picture(5)] });
  await session.handleSave();
  await eventually(async () => expect((await picturesOf(id)).flat()).toEqual(Array(5).fill(UPLOADED)));
  expect(said).toEqual(['跟进记录已保存', '拜访记录已保存']);
});

it('sends pictures inside the request while uploads are disabled, and rejects too many', async () => {
  const id = await newCustomer('关闭上传');
  const first = await opened(id);
  // The phone doesn't know yet that uploads aren't allowed any more.
  company.setSetting('upload_enabled', false);
  first.fields.change({ content: '甲', sitePhotos: [picture(1)] });
  await first.session.handleSave();
  expect(said).toEqual(['拜访记录已保存']);
  await eventually(async () => expect(await picturesOf(id)).toEqual([[picture(1)]]));

  const { session, screen, fields } = await opened(id);
  const large = Array.from({ length: 16 }, (_, last) => picture(last, 400 * 1024));
  fields.change({ content: '乙', sitePhotos: large });
  await session.handleSave();
  expect(said.at(-1)).toBe('保存失败：照片太多，请减少后再保存');
  expect(screen.back).not.toHaveBeenCalled();
  fields.change({ sitePhotos: large.slice(0, 14) });
  await session.handleSave();
  expect(screen.back).toHaveBeenCalledOnce();
  await eventually(async () => expect((await picturesOf(id)).flat()).toHaveLength(15));
});

it.each([true, false])('a picture removed while it waits for the network is not sent', async (isUploaded) => {
  company.setSetting('upload_enabled', isUploaded);
  const id = await newCustomer('没有信号');
  await getLocalVisits(id);
  await company.offline();
  const { session, fields } = await opened(id);
  fields.change({ content: '甲', sitePhotos: [picture(1)] });
  await session.handleSave();
  const edit = await opened(id, (await getLocalVisits(id))[0]!.id);
  edit.fields.change({ sitePhotos: [] });
  await edit.session.handleSave();
  await company.online();
  await flushPendingCustomerOps();
  expect(await picturesOf(id)).toEqual([[]]);
});

it('a picture removed from an open form during its upload stays removed', async () => {
  const id = await newCustomer('慢网');
  company.faults.refuse('POST /api/v1/upload');
  const { session, fields } = await opened(id);
  fields.change({ content: '甲', sitePhotos: [picture(1)] });
  await session.handleSave();
  await eventually(async () => expect((await getLocalVisits(id))[0]!.id).not.toMatch(/^local/));
  const edit = await opened(id, (await getLocalVisits(id))[0]!.id);
  expect(edit.fields.current().sitePhotos).toHaveLength(1);
  edit.fields.change({ sitePhotos: [] });
  company.faults.clear();
  await flushPendingCustomerOps();
  expect(await picturesOf(id)).toEqual([[UPLOADED]]);
  await edit.session.load();
  expect(edit.fields.current().sitePhotos).toEqual([]);
});

it('keeps the picture that a colleague adds to the same visit while its form is open', async () => {
  const id = await newCustomer('两人拍照');
  const first = await opened(id);
  first.fields.change({ content: '甲', sitePhotos: [picture(1), picture(2)] });
  await first.session.handleSave();
  await eventually(async () => expect((await picturesOf(id)).flat()).toEqual([UPLOADED, UPLOADED]));
  const [visit] = await getLocalVisits(id);
  const [, kept] = visit!.images!;

  const { session, fields } = await opened(id, visit!.id);
  const path = `/api/v1/customer-timeline/${visit!.id}`;
  await company.as(SALESMAN).put(path, { mediaUrls: [kept, '/uploads/colleague.jpg'] });
  fields.change((form) => ({ sitePhotos: [...form.sitePhotos, picture(3)] }));
  await session.handleSave();
  await flushPendingCustomerOps();
  expect(await picturesOf(id)).toEqual([[kept, UPLOADED, '/uploads/colleague.jpg']]);
});

it('keeps the picture that a colleague adds to a new visit before its own ones are uploaded', async () => {
  const id = await newCustomer('同行');
  const { session, fields } = await opened(id);
  fields.change({ content: '甲', sitePhotos: [picture(1)] });
  const release = company.faults.hold('POST /api/v1/upload');
  const saving = session.handleSave();
  await eventually(async () => expect(await picturesOf(id)).toHaveLength(1));
  const colleague = company.as(SALESMAN);
  const { data } = await colleague.get(`/api/v1/customer-timeline?customer_id=${id}`);
  await colleague.put(`/api/v1/customer-timeline/${data[0].id}`, { mediaUrls: ['/uploads/colleague.jpg'] });
  release();
  await saving;
  await flushPendingCustomerOps();
  expect(await picturesOf(id)).toEqual([[UPLOADED, '/uploads/colleague.jpg']]);
});

it('a picture stays removed although another one that was added with its removal is refused', async () => {
  const id = await newCustomer('坏照片');
  const older = { customerId: id, type: '实地拜访', content: '甲', mediaUrls: ['https://old.example/a.jpg'] };
  const { data: visit } = await company.as(SALESMAN).post('/api/v1/customer-timeline', older);
  const replaceBy = async (last: number) => {
    const { session, fields } = await opened(id, visit.id);
    fields.change({ sitePhotos: [picture(last)] });
    await session.handleSave();
    await flushPendingCustomerOps();
  };
  company.faults.answer('POST /api/v1/upload', 415, { code: 415, msg: '格式不支持' });
  await replaceBy(1);
  company.faults.clear();
  await replaceBy(2);
  expect(await picturesOf(id)).toEqual([[UPLOADED]]);
});
