import { expect, it, vi } from 'vitest';

import { companyForTests, endApp, restartApp, signInOnPhone } from '@/core/testing';

const company = await companyForTests();
const [ME, LI_NA] = ['13900000005', '13900000006'];
const TIMELINE = '/api/v1/customer-timeline';

const load = async () => ({
  ...(await import('@/records/customers')),
  ...(await import('@/records/files/keptFiles')),
  ...(await import('@/platform/fileSystem/index.node')),
  ...(await import('@/platform/keyValue/index.node')),
  ...(await import('./olderVisitPictures')),
});
let app: Awaited<ReturnType<typeof load>>;

async function start() {
  for (const method of ['error', 'warn', 'info'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  await restartApp();
  app = await load();
  await app.removeUnusedFiles();
}

const picture = (text: string) => `data:image/jpeg;base64,${btoa(`\xff\xd8\xff\xe0${text}`)}`;
/** They read the same. */
const VISITS = [[], [picture('a'), picture('b')], [picture('c')]];

/** As the version before has left it, whose attempt may have arrived. */
function waiting(name: string, account: string) {
  const createdAt = new Date().toISOString();
  const id = `pending_${name}`;
  const steps = VISITS.map((images, at) => ({
    kind: 'visit',
    key: `local_visit_${name}_${at}`,
    data: { visitType: '电话拜访', content: '未接', visitDate: createdAt.slice(0, 10), images },
  }));
  return { op: 'create', id, payload: { shopSignName: name }, steps, createdAt, tries: 1, account };
}

const picturesThere = async (name: string) => {
  const asMe = company.as(ME);
  const { data } = await asMe.get(`/api/v1/customers?keyword=${encodeURIComponent(name)}`);
  const customers = data.customers as { id: string }[];
  expect(customers).toHaveLength(1);
  const visits = (await asMe.get(`${TIMELINE}?customer_id=${customers[0]!.id}`)).data as {
    mediaUrls: string[];
  }[];
  return visits.map(({ mediaUrls }) => mediaUrls).sort();
};

function leaveQueue(...saves: object[]) {
  app.storedEntries.set('pending_customer_ops', JSON.stringify(saves));
}
const queue = () => app.storedEntries.get('pending_customer_ops');

it('pictures leave the queue of the version before, and every visit arrives once, wherever the app ends', async () => {
  await signInOnPhone(company, ME);
  let isWhole = false;
  for (let touch = 1; !isWhole; touch++) {
    for (const isBefore of [true, false]) {
      const name = `店${touch}${isBefore}`;
      await start();
      leaveQueue(waiting(name, ME), waiting('李娜的', LI_NA));
      let isDone = false;
      await endApp(touch, isBefore, async () => {
        await app.moveOlderVisitPictures();
        isDone = true;
      });
      isWhole = isDone;
      await start();
      await app.moveOlderVisitPictures();
      expect(queue()).not.toContain('"data:');

      company.faults.dropAnswer(`POST ${TIMELINE}`, 1);
      for (const _ of ['an answer is lost', 'the rest']) await app.flushPendingCustomerOps();
      expect(await picturesThere(name)).toEqual(VISITS);
      await start();
      await start();
      expect(await app.listFolder(app.KEPT_FILES_FOLDER)).toHaveLength(3);
    }
  }
});

it('a picture that cannot be moved is sent as it is, and one that is gone holds up no visit', async () => {
  await signInOnPhone(company, ME);
  await start();
  leaveQueue(waiting('满的手机', ME));
  let writes = 0;
  app.fileFaults.fail = (operation) => operation === 'write' && ++writes > 1;
  await app.moveOlderVisitPictures();
  app.fileFaults.fail = null;
  expect(queue()!.match(/"data:/g)).toHaveLength(2);
  const [file] = await app.listFolder(app.KEPT_FILES_FOLDER);
  await app.removeFile(app.KEPT_FILES_FOLDER + file);
  await app.flushPendingCustomerOps();
  expect(await picturesThere('满的手机')).toEqual([[], [picture('b')], [picture('c')]]);
});
