import type { SeenRequest } from '~server/shared/wire';
import { expect, it, vi } from 'vitest';

import { BASE } from '@/core/backend/apiClient';
import { companyForTests, restartApp, seededRounds, signInOnPhone } from '@/core/testing';

/**
 * Random rounds from fixed seeds, on a bad connection and with restarts: a customer's photos and bills and the
 * pictures of its visits are added and removed, whether they have arrived or not. In the end the backend has
 * what the user has left there, and the phone has no files.
 *
 * For more rounds: `ROUNDS=1-300 npx vitest run src/records/queue/pictureRounds`
 */
const STEPS = 14;
const ME = '13900000005';

const company = await companyForTests();
const ELSEWHERE = { 'x-elsewhere': '1' };
const mine = company.as(ME, ELSEWHERE);

const load = async () => ({
  ...(await import('@/records/customers')),
  ...(await import('@/records/files/customerFiles')),
  ...(await import('@/records/files/keptFiles')),
  ...(await import('@/records/files/sitePhotoChanges')),
  ...(await import('@/records/queue')),
  ...(await import('@/platform/fileSystem/index.node')),
});
let app: Awaited<ReturnType<typeof load>>;

let seed = 1;
const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647;
const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)];
let isRough = false;
let hasSignal = true;
const chance = (share: number) => isRough && random() < share;

async function start() {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await restartApp();
  app = await load();
  await app.removeUnusedFiles();
}

const isOfPhone = ({ headers }: SeenRequest) => !headers['x-elsewhere'];
function roughenLine() {
  company.faults.refuse((request) => isOfPhone(request) && (!hasSignal || chance(0.1)));
  company.faults.dropAnswer((request) => isOfPhone(request) && chance(0.15));
}

const JPEG = Uint8Array.from([
  0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46, 0x49, 0x46, 0, 1, 1, 0, 0, 1, 0, 1, 0, 0,
]);
let made = 0;
/** Creates a picture. Each is longer than the one before, and is recognised by its length. */
async function picture(): Promise<string> {
  const address = `${app.cacheFolder}${++made}.jpg`;
  await app.writeBytes(address, new Uint8Array([...JPEG, ...new Uint8Array(made)]));
  return address;
}
async function numberOf(address: string): Promise<number> {
  const at = address.indexOf('/uploads/');
  if (at < 0) return (await app.fileInfo(address)).size - JPEG.length;
  const answer = await fetch(new URL(BASE).origin + address.slice(at), { headers: ELSEWHERE });
  return (await answer.arrayBuffer()).byteLength - JPEG.length;
}
const numbersOf = async (addresses: readonly string[] = []) =>
  (await Promise.all(addresses.map(numberOf))).sort((one, other) => one - other);

let id = '';
/** What the user has left in this round: photos, bills, and the pictures of each visit by its text. */
let left = new Map<string, Set<number>>();
const PHOTOS = '现场照片';
const BILLS = '账单';

async function changePhotos() {
  const shown = (await app.getLocalCustomer(id))?.site_photos as string[] | undefined;
  const gone = random() < 0.4 ? oneOf(shown ?? []) : undefined;
  if (gone) left.get(PHOTOS)!.delete(await numberOf(gone));
  const change = gone ? { removed: [gone] } : { added: [await picture()] };
  if (!gone) left.get(PHOTOS)!.add(made);
  // Without signal, the customer can't be read again, but the change is stored.
  await app.changeSitePhotos(id, change).catch(() => undefined);
}

async function changeBills() {
  const gone = random() < 0.4 ? oneOf((await app.readShownFiles(id, 'bill')) ?? []) : undefined;
  if (gone) {
    left.get(BILLS)!.delete(await numberOf(gone.file_uri));
    await app.changeCustomerFiles(id, 'bill', { removed: [gone] });
  } else {
    const file_uri = await picture();
    const rest = { customer_id: id, file_type: 'image', file_size: 1, created_at: '' };
    const file = { ...rest, id: `bill_${made}`, file_name: `${made}.jpg`, file_uri };
    await app.changeCustomerFiles(id, 'bill', { added: [file] });
    left.get(BILLS)!.add(made);
  }
}

async function newVisit() {
  const images = [await picture()];
  const content = `拜访 ${made}`;
  const visit = { id: `local_visit_${made}`, content, visitType: '实地拜访', images };
  await app.saveVisit({ customerId: id, visitId: null, visit, changes: {} });
  left.set(content, new Set([made]));
}

async function changeVisit() {
  const visit = oneOf(await app.getLocalVisits(id).catch(() => []));
  if (!visit) return;
  const before = visit.images as string[];
  const gone = random() < 0.5 ? oneOf(before) : undefined;
  const numbers = left.get(visit.content as string)!;
  if (gone) numbers.delete(await numberOf(gone));
  const images = gone ? before.filter((address) => address !== gone) : [...before, await picture()];
  if (!gone) numbers.add(made);
  await app.saveVisit({ customerId: id, visitId: visit.id, visit: { images }, changes: {} });
}

const flush = () => app.sendWaiting([app.pendingCustomers]);

it.each(seededRounds('1-20'))(
  'round %i: the backend ends up with exactly the pictures that the user kept',
  async (round) => {
    [seed, isRough, hasSignal] = [round * 7919, false, true];
    left = new Map([PHOTOS, BILLS].map((name) => [name, new Set()]));
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() });
    try {
      await signInOnPhone(company, ME);
      roughenLine();
      await start();
      ({ id } = await app.addLocalCustomer({ shop_sign_name: `店 ${round}`, phone: '1' }));
      isRough = true;
      for (let at = 0; at < STEPS; at++) {
        vi.setSystemTime(Date.now() + 20_000);
        hasSignal = random() < 0.6;
        const behind = random() < 0.3 ? flush() : null;
        await oneOf([changePhotos, changeBills, newVisit, changeVisit])!();
        await behind;
        if (random() < 0.4) await flush();
        if (random() < 0.15) await start();
      }
      [isRough, hasSignal] = [false, true];
      for (let run = 0; run < 3; run++) await flush();
      expect(await app.pendingCustomers.list()).toEqual([]);

      const { data: customer } = await mine.get(`/api/v1/customers/${id}`);
      const { data: files } = await mine.get(`/api/v1/customer-files?customerId=${id}&kind=bill`);
      const { data: visits } = await mine.get(`/api/v1/customer-timeline?customer_id=${id}&limit=500`);
      const there: [string, string[]][] = [
        [PHOTOS, customer.sitePhotos as string[]],
        [BILLS, (files as { fileUrl: string }[]).map(({ fileUrl }) => fileUrl)],
        ...(visits as { content: string; mediaUrls: string[] }[]).map(
          ({ content, mediaUrls }): [string, string[]] => [content, mediaUrls],
        ),
      ];
      expect(there).toHaveLength(left.size);
      for (const [name, addresses] of there)
        expect(await numbersOf(addresses), name).toEqual(
          [...left.get(name)!].sort((one, other) => one - other),
        );
      await app.removeUnusedFiles();
      expect(await app.listFolder(app.KEPT_FILES_FOLDER)).toEqual([]);
    } finally {
      vi.useRealTimers();
    }
  },
  60_000,
);
