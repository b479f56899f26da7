import { beforeEach, expect, it, vi } from 'vitest';

import { endAppAtStorageAccess, restartApp } from '@/core/testing';

const load = async () => ({
  ...(await import('@/core/session/connectionMode')),
  ...(await import('@/platform/keyValue/index.node')),
  ...(await import('@/platform/sqlite/index.node')),
  ...(await import('@/records/customers')),
});
let app: Awaited<ReturnType<typeof load>>;

async function start() {
  await restartApp();
  app = await load();
  await app.setAppMode('offline');
  await app.completeInterruptedVisits();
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

it('stores pictures outside the visit list and keeps them through later changes', async () => {
  await start();
  const { id } = await app.addLocalCustomer({ shop_sign_name: '昆仑酒店' });
  const large = (name: string) => visit(name, [`data:image/jpeg;base64,${name.repeat(100_000)}`]);
  const names = [...'ABCDEFGH'];
  for (const name of names) await app.addLocalVisit(id, large(name));
  expect(app.storedEntries.get(`local_visits_${id}`)).not.toContain('data:');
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

it('loses no visit pictures, wherever the app ends during a save', async () => {
  const works = {
    add: (id: string, _: string, given: ReturnType<typeof visit>) => app.addLocalVisit(id, given),
    change: (_: string, earlier: string, { content, images }: ReturnType<typeof visit>) =>
      app.updateLocalVisit(earlier, { content, images }),
  };
  for (const [name, work] of Object.entries(works)) {
    let isWhole = false;
    for (let touch = 1; !isWhole; touch++) {
      for (const isBefore of [true, false]) {
        await start();
        const { id } = await app.addLocalCustomer({ shop_sign_name: '昆仑酒店' });
        const [a, b, c] = ['a', 'b', 'c'].map((one) => `${one}${name}${touch}${isBefore}`);
        for (const one of [a!, b!]) await app.addLocalVisit(id, visit(one));
        isWhole = false;
        await endAppAtStorageAccess(touch, isBefore, async () => {
          await work(id, b!, visit(c!));
          isWhole = true;
        });
        await start();
        const visits = await app.getLocalVisits(id);
        expect(visits.map(({ id: own }) => own)).toEqual(expect.arrayContaining([a, b]));
        // Each visit is either the old or the new one, with the pictures that belong to it.
        for (const { content, images } of visits) expect(images).toEqual(visit(content!).images);
        const rows = (await app.readLocalVisits()).filter(({ customer_id }) => customer_id === id);
        expect(rows.map(({ content }) => content).sort()).toEqual(
          visits.map(({ content }) => content).sort(),
        );
      }
    }
  }
});

it("moves all pictures of an older version's visit list into the table", async () => {
  await start();
  const { id } = await app.addLocalCustomer({ shop_sign_name: '昆仑酒店' });
  for (const name of ['both', 'empty']) await app.addLocalVisit(id, visit(name));
  const key = `local_visits_${id}`;
  const older = (text: string) =>
    app.storedEntries.set(
      key,
      JSON.stringify([
        ...(JSON.parse(text) as { id: string }[]).map((one) => ({ ...one, images: visit(one.id).images })),
        { ...visit('unlisted'), customerId: id },
      ]),
    );
  older(app.storedEntries.get(key)!);
  app.sqliteFile('customers.db').exec("UPDATE visits SET images = '[]' WHERE id = 'empty'");
  const whole = Object.fromEntries(['both', 'empty', 'unlisted'].map((name) => [name, visit(name).images]));
  // A backup contains them even if nobody has opened the customer yet.
  const saved = (await app.readVisitsWithPlaces()).filter(({ customer_id }) => customer_id === id);
  expect(Object.fromEntries(saved.map((one) => [one.id, JSON.parse(String(one.images))]))).toEqual(whole);
  expect(await picturesOf(id)).toEqual(whole);
  expect(app.storedEntries.get(key)).not.toContain('data:');
  expect((await app.readLocalVisits()).filter(({ customer_id }) => customer_id === id)).toHaveLength(3);

  // A list that couldn't be rewritten earlier doesn't undo later changes.
  older(app.storedEntries.get(key)!);
  app
    .sqliteFile('customers.db')
    .exec(
      `UPDATE visits SET images = '["later"]', updated_at = '2999-01-01T00:00:00.000Z' WHERE id = 'both'`,
    );
  expect(await picturesOf(id)).toEqual({ ...whole, both: ['later'] });
});
