import { afterAll, beforeAll, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { people } from '../seed/people';

const PDF = '%PDF-1.7 contract';
const PNG = Buffer.from('89504e470d0a1a0a00', 'hex');

let company: TestCompany;
let shop: string;
beforeAll(async () => {
  company = await startCompany();
  shop = (await company.as(people.wangLei).post('/api/v1/customers', { shopSignName: '天山超市' })).data.id;
});
afterAll(() => company.stop());

const API = '/api/v1/customer-files';
function upload(phone: string, kind: string, files: Record<string, BlobPart>) {
  const form = new FormData();
  form.set('customerId', shop);
  form.set('kind', kind);
  // The file type that the phone sends is useless: just "pdf".
  for (const [name, content] of Object.entries(files))
    form.append('files', new Blob([content], { type: 'pdf' }), name);
  return company.as(phone).post(API, form);
}

it("stores a customer's files by kind, and detects the file type from the content", async () => {
  const { data } = await upload(people.wangLei, 'contract', { '合同.pdf': PDF, '扫描.pdf': PNG });
  expect(data).toMatchObject([
    { customerId: shop, kind: 'contract', fileName: '合同.pdf', fileType: 'pdf', fileSize: PDF.length },
    { fileName: '扫描.pdf', fileType: 'image' },
  ]);
  const stored = await fetch(company.url + data[0].fileUrl);
  expect([stored.headers.get('content-type'), await stored.text()]).toEqual(['application/pdf', PDF]);

  const list = async (phone: string, kind: string) =>
    (await company.as(phone).get(`${API}?customerId=${shop}&kind=${kind}`)).data;
  expect(await list(people.wangLei, 'contract')).toEqual(data);
  expect(await list(people.wangLei, 'bill')).toEqual([]);
  expect(await list(people.sunTao, 'contract')).toEqual([]);

  expect((await company.as(people.sunTao).delete(`${API}/${data[0].id}`)).status).toBe(404);
  expect((await company.as(people.kashgarAdmin).delete(`${API}/${data[0].id}`)).status).toBe(403);
  expect((await company.as(people.wangLei).delete(`${API}/${data[0].id}`)).status).toBe(200);
  expect(await list(people.wangLei, 'contract')).toEqual([data[1]]);
});

it('refuses disabled kinds, customers out of scope, and files other than images and PDFs', async () => {
  company.setSetting('upload_bill', false);
  expect((await upload(people.wangLei, 'bill', { 'a.pdf': PDF })).body).toMatchObject({
    code: 403,
    msg: '管理员已关闭上传',
  });
  expect((await upload(people.wangLei, 'photo', { 'a.png': PNG })).status).toBe(200);
  company.setSetting('upload_enabled', false);
  expect((await upload(people.wangLei, 'photo', { 'a.png': PNG })).status).toBe(403);
  company.setSetting('upload_enabled', true);
  expect((await upload(people.sunTao, 'photo', { 'a.png': PNG })).status).toBe(404);
  expect((await upload(people.wangLei, 'photo', { 'a.png': '<svg/>' })).status).toBe(415);
});
