import { beforeEach, expect, it, vi } from 'vitest';

import { endApp, restartApp } from '@/core/testing';

const load = async () => ({
  ...(await import('@/core/session/connectionMode')),
  ...(await import('@/platform/keyValue/index.node')),
  ...(await import('@/records/customers')),
});
let app: Awaited<ReturnType<typeof load>>;

async function start() {
  await restartApp();
  app = await load();
  await app.setAppMode('offline');
  await app.finishVisits();
}

beforeEach(() => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

const picture = (text: string) => `data:image/jpeg;base64,${btoa(text)}`;
const visit = (name: string, images = [picture(`${name}1`), picture(`${name}2`)]) => ({
  id: name,
  visitType: '实地拜访',
  content: name,
  images,
});
const picturesOf = async (id: string) =>
  Object.fromEntries((await app.getLocalVisits(id)).map((one) => [one.id, one.images]));

it('the pictures of earlier visits are not written again with each one, and all stay', async () => {
  await start();
  const { id } = await app.addLocalCustomer({ shop_sign_name: '昆仑酒店' });
  const large = (name: string) => visit(name, [`data:image/jpeg;base64,${name.repeat(100_000)}`]);
  const names = [...'ABCDEFGH'];
  for (const name of names) await app.addLocalVisit(id, large(name));
  expect(app.storedEntries.get(`local_visits_${id}`)!.length).toBeLessThan(200_000);
  expect(await picturesOf(id)).toEqual(Object.fromEntries(names.map((name) => [name, large(name).images])));

  await app.updateLocalVisit('B', { images: [picture('new')] });
  await app.deleteLocalVisit(id, 'C');
  const { id: other } = await app.addLocalCustomer({ shop_sign_name: '昆仑大酒店' });
  await app.moveLocalVisits(id, other);
  await app.addLocalVisit(other, large('I'));
  const { B, C, ...rest } = await picturesOf(other);
  expect([B, C, Object.keys(rest).join('')]).toEqual([[picture('new')], undefined, 'ADEFGHI']);
  for (const [name, images] of Object.entries(rest)) expect(images).toEqual(large(name).images);
});

it('no visit loses its pictures wherever the app ends', async () => {
  let isWhole = false;
  for (let touch = 1; !isWhole; touch++) {
    for (const isBefore of [true, false]) {
      await start();
      const { id } = await app.addLocalCustomer({ shop_sign_name: '昆仑酒店' });
      const [a, b, c] = [`a${touch}${isBefore}`, `b${touch}${isBefore}`, `c${touch}${isBefore}`];
      for (const name of [a, b]) await app.addLocalVisit(id, visit(name));
      let isDone = false;
      await endApp(touch, isBefore, async () => {
        await app.addLocalVisit(id, visit(c));
        isDone = true;
      });
      isWhole = isDone;
      await start();
      const { [c]: last = visit(c).images, ...earlier } = await picturesOf(id);
      expect(earlier).toEqual({ [a]: visit(a).images, [b]: visit(b).images });
      expect(last).toEqual(visit(c).images);
    }
  }
});
