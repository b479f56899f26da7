import { people } from '~server/company/seed/people';
import { expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { saveLocalCustomers, saveLocalVisits } from '@/records/customers';
import { saveCachedFollowup, saveLocalOutcallCustomers } from '@/records/leads';
import { type PhotoRecord, savePhotoRecords } from '@/records/photos';

import { KINDS } from './recordRows';
import { loadUserData } from './userRecords';
import { loadUserStats } from './userStats';

const company = await companyForTests();

async function fillPhone() {
  await setAppMode('offline');
  await saveLocalCustomers([
    { id: 'a', created_by: '未知' },
    {
      id: 'b',
      shop_sign_name: '天山超市',
      createdBy: '王磊',
      createdAt: new Date(2026, 2, 5, 0, 30).toISOString(),
    },
  ]);
  await saveLocalVisits([
    { id: 'v1', customer_id: 'b', created_by: ' 王磊', visit_date: '2026-03-09' },
    { id: 'v2', customer_id: 'a', customer_name: '别家', created_by: '王磊', visit_date: '2026-03-06' },
  ]);
}

it('in the offline edition, counts records per user, the busiest first, and photos separately', async () => {
  await fillPhone();
  await savePhotoRecords(
    ['王磊', '路人', ''].map((uploaderName) => ({ id: `p${uploaderName}`, uploaderName }) as PhotoRecord),
  );
  expect(await loadUserStats()).toMatchObject({
    rows: [
      { userName: '王磊', customerCount: 1, visitCount: 2, totalCount: 3, photoCount: 1 },
      { userName: '管理员', customerCount: 1, totalCount: 1, photoCount: 0 },
    ],
    isWhole: true,
  });
});

it("shows the backend's counts in the network edition", async () => {
  await signInOnPhone(company, people.liNa);
  const [{ customerCount, leadCount, followupCount }] = (
    await company.as(people.liNa).get('/api/v1/user-query')
  ).data.list;
  expect((await loadUserStats()).rows).toMatchObject([
    {
      userName: '李娜',
      customerCount,
      leadCount,
      visitCount: followupCount,
      totalCount: customerCount + leadCount + followupCount,
    },
  ]);
  const { leads } = await loadUserData('李娜');
  expect(leads).toHaveLength(leadCount);

  const lead = leads![0]!;
  for (const created_by_id of [people.liNa, people.wangLei])
    await saveCachedFollowup({
      id: `f${created_by_id}`,
      customer_id: String(lead.id),
      created_by: '改名之前',
      created_by_id,
    });
  expect((await loadUserData('李娜')).followups).toMatchObject([{ created_by_id: people.liNa }]);
});

it("lists a user's records, without deleted lead follow-ups or those of colleagues", async () => {
  await fillPhone();
  await saveLocalOutcallCustomers([{ id: 'outcall_1', name: '线索', created_by: '王磊' }]);
  const followup = {
    customer_id: 'outcall_1',
    type: '电话',
    call_status: '已接通',
    created_at: '2026-03-07T10:00:00',
  };
  await saveCachedFollowup({ ...followup, id: 'f1' });
  await saveCachedFollowup({ ...followup, id: 'f2', _deleted: true });
  await saveCachedFollowup({ ...followup, id: 'f3', created_by: '李娜' });

  const { customers, visits, followups, visited } = await loadUserData('王磊');
  expect(KINDS.customers.rowOf(customers![0]!).lines).toContainEqual({ text: '创建于 2026/3/5' });
  expect(visits!.map((visit) => KINDS.visits.rowOf(visit).title).sort()).toEqual(['别家', '天山超市']);
  expect(followups!.map(KINDS.followups.rowOf)).toMatchObject([{ title: '线索', subtitle: '电话 · 已接通' }]);
  expect(visited).toEqual({ first: new Date(2026, 2, 6).getTime(), latest: new Date(2026, 2, 9).getTime() });
});
