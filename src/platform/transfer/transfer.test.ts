import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

import { afterEach, expect, it, vi } from 'vitest';

import { documentFolder, fileInfo, listFolder, readText, writeText } from '../fileSystem/index.node';
import { downloadFile, uploadFiles } from './index.node';

type Answer = (request: IncomingMessage, response: ServerResponse, body: string) => void;

const endings: (() => void)[] = [];

async function serve(answer: Answer): Promise<string> {
  const server = createServer(async (request, response) => {
    let body = '';
    for await (const piece of request) body += piece;
    answer(request, response, body);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  endings.push(() => {
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
}

afterEach(() => {
  vi.useRealTimers();
  endings.splice(0).forEach((end) => end());
});

const uri = `${documentFolder}bill.pdf`;
const part = { uri, field: 'files', fileName: '电费账单.pdf', type: 'application/pdf' };

it("posts files and fields in one form, and returns the server's answer whatever its status", async () => {
  await writeText(uri, 'the bill');
  const url = await serve((request, response, body) => {
    response.statusCode = 413;
    response.end(`${request.headers.authorization} ${body}`);
  });
  const answer = await uploadFiles(url, [part, part], {
    fields: { kind: 'bill' },
    headers: { authorization: 'me' },
  });
  expect(answer.status).toBe(413);
  expect(answer.body).toMatch(/^me /);
  expect(answer.body).toMatch(/name="kind"\s+bill/);
  expect(
    answer.body.match(/name="files"; filename="电费账单.pdf"\s+Content-Type: application\/pdf\s+the bill/g),
  ).toHaveLength(2);
});

it('gives up an upload after a minute without progress', async () => {
  await writeText(uri, 'the bill');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let arrived = () => {};
  const request = new Promise<void>((resolve) => (arrived = resolve));
  const url = await serve(() => arrived());
  const upload = uploadFiles(url, [part]);
  const failure = expect(upload).rejects.toThrow('网络长时间没有响应');
  await request;
  vi.advanceTimersByTime(60_000);
  await failure;
});

it('says in plain words that the server can not be reached', async () => {
  await writeText(uri, 'the bill');
  await expect(uploadFiles('http://127.0.0.1:1/', [part])).rejects.toThrow('网络连接失败');
});

it('stores a download under its final name only when it is complete', async () => {
  const url = await serve(({ url: path }, response) => {
    response.statusCode = path === '/missing' ? 404 : 200;
    response.setHeader('content-length', 10);
    response.write('12345');
    if (path === '/whole') response.end('67890');
    if (path === '/broken') setTimeout(() => response.destroy(), 20);
  });
  const target = `${documentFolder}update.apk`;

  const progress: number[] = [];
  const onProgress = ({ writtenBytes, totalBytes }: { writtenBytes: number; totalBytes: number }) =>
    progress.push(writtenBytes / totalBytes);

  await expect(downloadFile(`${url}broken`, target).result).rejects.toThrow();
  expect(await downloadFile(`${url}missing`, target).result).toEqual({ status: 404 });
  const stopped = downloadFile(`${url}endless`, target, { onProgress });
  await vi.waitUntil(() => progress.length > 0);
  await stopped.pause();
  expect(await stopped.result).toBeNull();
  expect(await listFolder(documentFolder)).toEqual([]);

  expect(await downloadFile(`${url}whole`, target, { onProgress }).result).toEqual({ status: 200 });
  expect(progress.at(-1)).toBe(1);
  expect(await readText(target)).toBe('1234567890');
  expect(await listFolder(documentFolder)).toEqual(['update.apk']);
  expect((await fileInfo(target)).size).toBe(10);
});
