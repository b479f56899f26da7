import { Readable } from 'node:stream';

import { zipSync } from 'fflate';
import { afterAll, beforeAll, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { customerId } from '../seed/customers';
import { people } from '../seed/people';

/** Tests requests that the app would never send. */

const CUSTOMERS = '/api/v1/customers';
const TIMELINE = '/api/v1/customer-timeline';
const PNG = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 1]);

let company: TestCompany;
let wangLei: ReturnType<TestCompany['as']>;
beforeAll(async () => {
  company = await startCompany();
  wangLei = company.as(people.wangLei);
});
afterAll(() => company.stop());

const FILE_HEAD = Buffer.from('--b\r\nContent-Disposition: form-data; name="file"; filename="a.png"\r\n\r\n');

const postForm = (pieces: Buffer[]) =>
  fetch(`${company.url}/api/v1/upload/image`, {
    method: 'POST',
    headers: {
      Authorization: `Bearer ${company.signIn(people.wangLei).token}`,
      'Content-Type': 'multipart/form-data; boundary=b',
    },
    body: Readable.toWeb(Readable.from(pieces)),
    duplex: 'half',
  } as RequestInit);

function formOf(file: Uint8Array, fields: Record<string, string> = {}) {
  const form = new FormData();
  form.append('files', new Blob([Buffer.from(file)]), 'file');
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  return form;
}

it('refuses an incomplete form', async () => {
  expect((await postForm([FILE_HEAD, PNG])).status).toBe(400);
});

it('refuses a form whose files are too large in total', { timeout: 60_000 }, async () => {
  const file = [FILE_HEAD, PNG, Buffer.alloc(19 * 1024 * 1024), Buffer.from('\r\n')];
  const answer = await postForm([...Array.from({ length: 12 }, () => file).flat(), Buffer.from('--b--\r\n')]);
  expect(answer.status).toBe(413);
});

it.each([
  [CUSTOMERS, { shopSignName: '店', sitePhotos: JSON.parse('['.repeat(1500) + ']'.repeat(1500)) as unknown }],
  [CUSTOMERS, { shopSignName: '店', remark: { text: '备注' } }],
  [CUSTOMERS, { shopSignName: '店', address: ['人民路'] }],
  ['/api/v1/customer-duplicates/check', { contactPhone: { toString: 1 } }],
])('refuses a malformed body: %s, case %#', async (route, body) => {
  expect((await wangLei.post(route, body)).status).toBe(400);
});

it.each([`${CUSTOMERS}?page=1e308`, `${TIMELINE}?customer_id=${customerId(1)}&offset=1e30`])(
  'refuses %s',
  async (route) => expect((await wangLei.get(route)).status).toBe(400),
);

it("map searches don't match the hidden fields of customers out of scope", async () => {
  const hidden = { contactPhone: '13711112222', renewalStatus: '独有状态' };
  await wangLei.post(CUSTOMERS, { shopSignName: '独一家', ...hidden });
  const found = async (phone: string, query: string) =>
    (await company.as(phone).get(`${CUSTOMERS}?map=1&${query}`)).data.total;
  for (const query of ['keyword=1371111', 'renewalStatus=独有状态']) {
    expect([await found(people.wangLei, query), await found(people.sunTao, query)]).toEqual([1, 0]);
  }
  expect(await found(people.sunTao, 'keyword=独一&status=待跟进')).toBe(1);
});

it('lets only administrators change or delete a customer in the public pool', async () => {
  const { id } = (await wangLei.post(CUSTOMERS, { shopSignName: '退回的店' })).data;
  const visit = (await wangLei.post(TIMELINE, { customerId: id })).data;
  const bill = () => wangLei.post('/api/v1/customer-files', formOf(PNG, { customerId: id, kind: 'bill' }));
  const [file] = (await bill()).data;
  await wangLei.post(`${CUSTOMERS}/${id}/release`);

  const answers = await Promise.all([
    wangLei.put(`${CUSTOMERS}/${id}`, { remark: '改' }),
    wangLei.delete(`${CUSTOMERS}/${id}`),
    wangLei.post(TIMELINE, { customerId: id }),
    wangLei.put(`${TIMELINE}/${visit.id}`, { content: '改' }),
    wangLei.delete(`${TIMELINE}/${visit.id}`),
    bill(),
    wangLei.delete(`/api/v1/customer-files/${file.id}`),
  ]);
  expect(answers.map(({ status }) => status)).toEqual(Array(7).fill(403));
  expect((await wangLei.post(`${CUSTOMERS}/batch-delete`, { ids: [id] })).data.failed).toEqual([id]);
  expect((await company.as(people.admin).delete(`${CUSTOMERS}/${id}`)).status).toBe(200);
});

it("a photo import doesn't fill another team's photo records", async () => {
  await wangLei.post('/api/v1/photo-records', { id: 'restored-a' });
  const restore = () =>
    company.as(people.sunTao).post('/api/v1/sync/photos/import', formOf(zipSync({ 'photos/a.png': PNG })));
  expect((await restore()).data).toEqual({ uploaded: 1, relinked: 0 });
  expect((await restore()).data.uploaded).toBe(0);
  expect((await wangLei.post('/api/v1/photo-records', { id: 'restored-a' })).data.fileUrl).toBeUndefined();
});

it('refuses customer imports and photo exports without permission', async () => {
  const refused = await company.as(people.liNa).get('/api/v1/sync/photos/export');
  expect(refused).toMatchObject({ status: 403, body: { msg: '该账号没有导出权限' } });
  company.setSetting('import_enabled', false);
  const imported = await wangLei.post(`${CUSTOMERS}/import`, { customers: [{ shop_sign_name: '店' }] });
  expect(imported).toMatchObject({ status: 403, body: { msg: '导入功能已关闭' } });
});
