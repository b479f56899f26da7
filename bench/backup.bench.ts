import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

import { it, onTestFinished } from 'vitest';

import { calculateDetailedCounts } from '@/features/backup/screen/flows/counts';
import { writeFileLists } from '@/records/files/fileLists';

import { type App, openApp, signInOffline } from './app';
import { type Figure, printFigures, timed } from './figures';
import { customers, time, visits } from './samples';

/** The data screen of the built app in Chromium at full speed, offline, with the records and photos of some years. */

const CUSTOMERS = 5000;
const LEADS = 5000;
const PICTURE_FILES = 800;
const PICTURES_IN_VISITS = 200;
const PICTURE_BYTES = 300_000;
const LONG_WAIT = { timeout: 300_000 };

const records = () => ({
  customers: customers(CUSTOMERS),
  visits: visits(CUSTOMERS),
  outcallCustomers: Array.from({ length: LEADS }, (_, index) => ({
    id: `outcall_${index}`,
    name: `第 ${index} 纺织厂`,
    phone: `138${String(index).padStart(8, '0')}`,
    updated_at: time(index),
  })),
});

function withPictures(data: ReturnType<typeof records>) {
  const inVisit = (index: number) =>
    JSON.stringify([`data:image/jpeg;base64,${Buffer.alloc(PICTURE_BYTES, `${index} `).toString('base64')}`]);
  return {
    ...data,
    customers: data.customers.map((customer, index) =>
      index < PICTURE_FILES
        ? { ...customer, site_photos: [`file:///documents/photos/${index}.jpg`] }
        : customer,
    ),
    visits: data.visits.map((visit, index) =>
      index < PICTURES_IN_VISITS ? { ...visit, images: inVisit(index) } : visit,
    ),
  };
}

/** Runs in the page. Writes this many photo files of this size. */
async function writePictures({ count, bytes }: { count: number; bytes: number }) {
  let folder = await navigator.storage.getDirectory();
  for (const name of ['files', 'documents', 'photos'])
    folder = await folder.getDirectoryHandle(name, { create: true });
  for (let index = 0; index < count; index++) {
    const file = await (await folder.getFileHandle(`${index}.jpg`, { create: true })).createWritable();
    await file.write(new Uint8Array(bytes).fill(index));
    await file.close();
  }
}

function scratchFile(name: string, content?: object): string {
  const folder = mkdtempSync(path.join(tmpdir(), 'backup-bench-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  if (content) writeFileSync(path.join(folder, name), JSON.stringify(content));
  return path.join(folder, name);
}

/** Opens the data screen on an empty phone. `watchesMemory` also measures memory, which takes time. */
async function emptyPhone({ watchesMemory = false } = {}) {
  await signInOffline();
  const app = await openApp({}, { onDisk: true });
  const { page } = app;
  const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
  await app.start('/wifi-sync', button('导出数据'));
  await app.slowDown(1);

  /** Measures the time from the first press until the final dialog appears. */
  async function measure(
    what: string,
    limit: number,
    end: string,
    work: () => Promise<void>,
  ): Promise<Figure> {
    let ms = 0;
    let longest = 0;
    const megabytes = await (watchesMemory ? peakOf : unwatched)(app, async () => {
      longest = await app.longestTask(async () => {
        const start = performance.now();
        await work();
        const ending = page.getByRole('dialog').filter({ hasText: /成功|失败|已保存/ });
        const said = await ending.innerText(LONG_WAIT);
        if (!said.includes(end)) throw new Error(`${what}: ${said}`);
        ms = performance.now() - start;
      });
    });
    await page.keyboard.press('Escape');
    await app.rest();
    const peak = megabytes ? `, peak ${megabytes} MB` : '';
    return { what, ms, limit, note: `longest task ${Math.round(longest)} ms${peak}` };
  }

  return {
    page,
    exporting: (what: string, limit: number, name: string, end: string) =>
      measure(what, limit, end, () => button(name).tap()),
    importing: (what: string, limit: number, file: string, mode: string) =>
      measure(what, limit, '导入成功', async () => {
        const chooser = page.waitForEvent('filechooser');
        await button(file.endsWith('.zip') ? '导入ZIP（含照片）' : '导入数据').tap();
        await (await chooser).setFiles(file);
        await button(mode).tap(LONG_WAIT);
        if (mode === '全覆盖模式') await button('确定').tap();
      }),
  };
}

const unwatched = (_: App, work: () => Promise<void>) => work().then(() => 0);

/** Returns the peak memory of the page, heap and byte arrays, checked after garbage collections. */
async function peakOf({ devtools, page }: App, work: () => Promise<void>): Promise<number> {
  let peak = 0;
  let isDone = false;
  const watch = async () => {
    while (!isDone) {
      await devtools.send('HeapProfiler.collectGarbage');
      const { usedSize, backingStorageSize } = await devtools.send('Runtime.getHeapUsage');
      peak = Math.max(peak, usedSize + backingStorageSize);
      await page.waitForTimeout(3000);
    }
  };
  await Promise.all([watch(), work().finally(() => (isDone = true))]);
  return Math.round(peak / 2 ** 20);
}

it('backup without pictures', { timeout: 900_000 }, async () => {
  const file = scratchFile('backup.json', records());
  const figures: Figure[] = [];
  for (const mode of ['跳过模式', '智能模式（推荐）', '全覆盖模式']) {
    const phone = await emptyPhone();
    figures.push(await phone.importing(`${mode}, empty phone`, 15_000, file, mode));
    figures.push(await phone.importing(`${mode}, phone that holds it all`, 15_000, file, mode));
    if (mode === '全覆盖模式')
      figures.push(await phone.exporting('JSON backup', 5000, '导出数据', '导出成功'));
    await phone.page.close();
  }
  const data = records();
  const files = [{ id: 'bill', file_type: 'pdf' } as never];
  await writeFileLists(data.customers.map(({ id }) => ({ customerId: id, kind: 'bill', files })));
  figures.push({
    what: 'detailed counts (Node.js)',
    ms: await timed(() => calculateDetailedCounts(data)),
    limit: 1000,
  });
  printFigures('Backup of 5,000 customers, 20,000 visits and 5,000 leads', figures);
});

it('backup with pictures', { timeout: 900_000 }, async () => {
  const first = await emptyPhone({ watchesMemory: true });
  await first.importing('', 0, scratchFile('backup.json', withPictures(records())), '跳过模式');
  const figures: Figure[] = [];
  const archives = {
    'without the picture files': scratchFile('small.zip'),
    'with them': scratchFile('full.zip'),
  };
  for (const [what, file] of Object.entries(archives)) {
    if (what === 'with them')
      await first.page.evaluate(writePictures, { count: PICTURE_FILES, bytes: PICTURE_BYTES });
    const download = first.page.waitForEvent('download', LONG_WAIT);
    figures.push(await first.exporting(`ZIP written, ${what}`, 60_000, '导出ZIP（含照片）', '已保存到本地'));
    await (await download).saveAs(file);
  }
  await first.page.close();
  for (const [what, file] of Object.entries(archives)) {
    const phone = await emptyPhone({ watchesMemory: true });
    figures.push(await phone.importing(`ZIP restored, ${what}`, 60_000, file, '智能模式（推荐）'));
    await phone.page.close();
  }
  printFigures('The same with 1,000 photos of 300 KB; their files may add 50 MB to a peak', figures);
});
