import { people } from '~server/company/seed/people';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';

import { todayKey, todayKeyPlus } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, signInOnPhone } from '@/core/testing';
import {
  addLocalCustomer,
  addLocalVisit,
  getLocalCustomer,
  patchCustomersOnPhone,
  updateLocalCustomer,
} from '@/records/customers';
import { flushPendingCustomerOps } from '@/records/customers/onBackend/pendingQueue';

import { moveArrangedTime, readArrangedTimes, saveArrangedTime } from './arrangedTimes';
import { markCalendarSynced } from './calendarSyncMap';
import { readFollowUpState } from './followUps';

const company = await companyForTests();
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

const arrangedAt = async (id: string) => {
  resetMemoryCaches();
  return (await readArrangedTimes())((await getLocalCustomer(id))!);
};
const planned = (days = 0) => ({ status: '有意向', follow_up_date: todayKeyPlus(days) });

it('remembers when a follow-up was arranged, per account and across id changes, until a colleague moves it', async () => {
  await signInOnPhone(company, people.wangLei);
  company.faults.refuse('POST /api/v1/customers');
  const { id } = await addLocalCustomer({ shop_sign_name: '排队客户', ...planned() });
  await saveArrangedTime(id, todayKey(), 1000);
  expect(await arrangedAt(id)).toBe(1000);
  company.faults.clear();
  expect(await flushPendingCustomerOps()).toMatchObject({ failed: 0 });
  await saveArrangedTime(id, todayKeyPlus(2)); // the save itself was refused
  expect(await arrangedAt(id)).toBe(1000);

  await signInOnPhone(company, people.admin);
  expect(await arrangedAt(id)).toBe(0);
  await updateLocalCustomer(id, planned(1));
  await signInOnPhone(company, people.wangLei);
  expect(await arrangedAt(id)).toBe(0);
});

it.each(['offline', 'network'])(
  '%s edition: a follow-up moved to another customer keeps the time it was arranged at',
  async (edition) => {
    if (edition === 'network') await signInOnPhone(company, people.wangLei);
    else await setAppMode('offline');
    for (const isKnown of [true, false]) {
      const { id: kept } = await addLocalCustomer({ shop_sign_name: '昆仑酒店' });
      const { id } = await addLocalCustomer({ shop_sign_name: '昆仑宾馆', ...planned(isKnown ? 1 : 0) });
      if (isKnown) await updateLocalCustomer(id, planned());
      if (isKnown) await saveArrangedTime(id, todayKey());
      const before = await arrangedAt(id);
      expect(before > 0).toBe(isKnown);
      const withArrangedTime = await moveArrangedTime((await getLocalCustomer(id))!, kept);
      if (edition === 'network') await updateLocalCustomer(kept, planned());
      else await patchCustomersOnPhone(new Map([[kept, planned()]]), withArrangedTime);
      expect(await arrangedAt(kept)).toBe(before);
    }
  },
);

it("reopens an older version's follow-up if its calendar event is newer than the visit", async () => {
  await setAppMode('offline');
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { id } = await addLocalCustomer({ shop_sign_name: '昆仑酒店', ...planned() });
  await addLocalVisit(id, { visitType: '实地拜访', visitDate: todayKey() });
  expect(await readFollowUpState(id)).toBe('settled');
  vi.advanceTimersByTime(60_000);
  await markCalendarSynced(id, '42');
  expect(await readFollowUpState(id)).toBe('open');
});
