import { afterAll, beforeAll, describe, expect, it } from 'vitest';

import { png } from '../../shared/png';
import { Host, readRequestHead, writeJson } from '../../shared/wire';
import { startCompany, type TestCompany } from '../../testing';
import { receiveForm } from '../http/receive';
import { Refusal } from '../http/refusal';
import { IMAGES_AND_PDF, kindOf, rangeOf } from './files';

const PICTURE = png(2, 2, () => [200, 30, 30, 255]);
const bytes = (text: string) => Buffer.from(text, 'latin1');

it.each([
  ['jpg', bytes('\xff\xd8\xff\xe0\x00\x10JFIF')],
  ['png', PICTURE],
  ['webp', bytes('RIFF\x24\x00\x00\x00WEBPVP8 ')],
  ['gif', bytes('GIF89a\x01\x00')],
  ['heic', bytes('\x00\x00\x00\x18ftypheic')],
  ['pdf', bytes('%PDF-1.7\n')],
  ['zip', bytes('PK\x03\x04\x14\x00')],
  [null, bytes('<svg onload="alert(1)">')],
  [null, bytes('\x00\x00\x00\x18ftypisom')],
  [null, bytes('')],
])('detects the file type %s from the content', (kind, content) => {
  expect(kindOf(content)).toBe(kind);
});

describe('file upload', () => {
  const host = new Host('form', async (request, response) => {
    const answer = await receiveForm(request, { accept: IMAGES_AND_PDF }).catch((error: Refusal) => error);
    if (answer instanceof Refusal)
      await writeJson(response, readRequestHead(request), answer.status, { msg: answer.message });
    else await writeJson(response, readRequestHead(request), 200, answer);
  });
  let url = '';
  beforeAll(async () => void ({ url } = await host.start(0)));
  afterAll(() => host.stop());

  async function send(...files: Buffer[]) {
    const form = new FormData();
    form.set('customer_id', 'c1');
    for (const file of files)
      form.append('files', new Blob([new Uint8Array(file)], { type: 'pdf' }), '门头 照片.exe');
    const answer = await fetch(url, { method: 'POST', body: form });
    return { status: answer.status, body: await answer.json() };
  }

  it('detects file types from the content, whatever the sender claims', async () => {
    const { body } = await send(PICTURE, bytes('%PDF-1.4'));
    expect(body.fields).toEqual({ customerId: 'c1' });
    expect(body.files).toMatchObject([
      { field: 'files', kind: 'png', name: '门头 照片.exe' },
      { field: 'files', kind: 'pdf' },
    ]);
  });

  it("refuses the whole upload when one file isn't allowed", async () => {
    expect((await send(PICTURE, bytes('MZ\x90\x00'))).status).toBe(415);
    expect((await send(PICTURE, bytes('PK\x03\x04'))).status).toBe(415);
    const large = Buffer.alloc(20 * 1024 * 1024 + 1);
    large.write('%PDF-');
    expect(await send(large)).toEqual({ status: 413, body: { msg: '文件不能超过 20 MB' } });
    expect(
      (await fetch(url, { method: 'POST', body: 'x', headers: { 'Content-Type': 'multipart/form-data' } }))
        .status,
    ).toBe(400);
  });
});

describe('download of a stored file', () => {
  let company: TestCompany;
  beforeAll(
    async () => void (company = await startCompany({ seed: false, now: '2026-03-06T01:00:00+08:00' })),
  );
  afterAll(() => company.stop());
  const get = (route: string, headers = {}) => fetch(company.url + route, { headers });

  it('sends the whole file or the requested range', async () => {
    const { url } = company.files.save(PICTURE, 'png');
    expect(url).toMatch(/^\/uploads\/2026\/03\/[0-9a-f-]{36}\.png$/);
    const whole = await get(url);
    expect(whole.headers.get('content-type')).toBe('image/png');
    expect(whole.headers.get('x-content-type-options')).toBe('nosniff');
    expect(whole.headers.get('content-length')).toBe(String(PICTURE.length));
    expect(Buffer.from(await whole.arrayBuffer())).toEqual(PICTURE);

    const rest = await get(url, { Range: 'bytes=8-' });
    expect(rest.status).toBe(206);
    expect(rest.headers.get('content-range')).toBe(`bytes 8-${PICTURE.length - 1}/${PICTURE.length}`);
    expect(Buffer.from(await rest.arrayBuffer())).toEqual(PICTURE.subarray(8));
    expect((await get(url, { Range: `bytes=${PICTURE.length}-` })).status).toBe(416);
  });

  it.each([
    '/uploads/2026/03/',
    '/uploads/2026/03/00000000-0000-0000-0000-000000000000.png',
    '/uploads/2026/03/..%2F..%2F..%2Fpackage.json',
    '/uploads/%2e%2e/%2e%2e/package.json',
  ])('answers 404 for %s', async (route) => {
    expect((await get(route)).status).toBe(404);
  });
});

it.each([
  [undefined, null],
  ['bytes=0-3', { start: 0, end: 3 }],
  ['bytes=4-', { start: 4, end: 9 }],
  ['bytes=-4', { start: 6, end: 9 }],
  ['bytes=-40', { start: 0, end: 9 }],
  ['bytes=4-400', { start: 4, end: 9 }],
  ['bytes=10-', false],
  ['bytes=0-1,4-5', null],
])('parses the range %s of a ten-byte file', (header, range) => {
  expect(rangeOf(header, 10)).toEqual(range);
});
