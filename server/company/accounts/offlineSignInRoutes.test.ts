import { afterAll, beforeAll, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';

const PHONE = '13900000006';
const PATH = '/api/v1/logs/offline-login';

let company: TestCompany;
beforeAll(async () => void (company = await startCompany({ now: '2026-03-06T10:00:00+08:00' })));
afterAll(() => company.stop());

it("lists a user's own offline sign-ins, newest first, page by page", async () => {
  for (const [i, result] of ['success', 'fail', 'success'].entries()) {
    company.clock.advance(1000);
    const deviceModel = `${i}`.padEnd(300, '-');
    expect(
      (await company.with().post(PATH, { username: PHONE, device: 'd1', result, deviceModel })).status,
    ).toBe(200);
  }
  expect((await company.with().post(PATH, { username: PHONE, result: 'maybe' })).status).toBe(400);

  const list = async (query: string) => (await company.as(PHONE).get(`${PATH}?${query}`)).data;
  const first = await list('page=1&pageSize=2');
  expect(first.total).toBe(3);
  expect(first.list).toMatchObject([
    { ts: '2026-03-06T10:00:03+08:00', result: 'success', ip: '127.0.0.1', location: null },
    { ts: '2026-03-06T10:00:02+08:00', result: 'fail' },
  ]);
  expect(first.list[0].deviceModel).toHaveLength(200);
  expect((await list('page=2&size=2')).list).toHaveLength(1);
  expect(await list('page=9')).toEqual({ list: [], total: 3 });
  expect((await list('result=fail&page=')).total).toBe(1);
  expect((await company.as('13900000005').get(PATH)).data.total).toBe(5);
});
