import { expect, it, vi } from 'vitest';

import { todayKeyPlus } from '@/core/lib/dateKeys';
import { storedEntries } from '@/platform/keyValue/index.node';
import type { Visit } from '@/records/base/types';
import type { PhotoRecord } from '@/records/photos';

import { dayGroups, eventsOf, loadHistory } from './events';

const photos = [
  { id: 'byId', boundCustomerId: 'c', timestamp: '2025-03-02T00:30:00+08:00' },
  { id: 'byName', boundCustomerName: '天山酒店', createdAt: `${todayKeyPlus(-1)}T09:00:00` },
  { id: 'unbound', timestamp: '2025-03-02' },
] as Partial<PhotoRecord>[] as PhotoRecord[];

it('groups events by day and month, newest first and unreadable dates last', () => {
  const customer = {
    id: 'c',
    shop_sign_name: '天山酒店',
    createdAt: '2025-02-28T10:00:00',
    remark: '要报价',
    updatedAt: '2025-03-20',
  };
  const visits = [
    { id: 'odd', visitDate: '上周' },
    { id: 'timeless' },
    { id: 'day', visit_date: '2025-03-02', next_visit_date: '2025-04-01' },
    { id: 'today', visitDate: todayKeyPlus(0) },
  ] as Visit[];
  const events = eventsOf('c', customer, visits, photos);
  expect(dayGroups(events).map(({ label, data }) => [label, ...data.map(({ key }) => key)])).toEqual([
    ['今天', 'visit-today'],
    ['昨天', 'photo-byName'],
    ['2025年3月', 'note', 'photo-byId', 'visit-day'],
    ['2025年2月', 'create'],
    ['', 'visit-odd'],
  ]);
  expect(events.flatMap(({ extra }) => extra || [])).toEqual(['下次跟进：2025-04-01 00:00']);
});

it('shows only photos linked by id for a customer that is not found', () =>
  expect(eventsOf('c', null, [], photos).map(({ key }) => key)).toEqual(['photo-byId']));

it("shows an uploaded photo from the backend's address", () => {
  const [event] = eventsOf('c', null, [], [{ ...photos[0]!, remoteUri: '/uploads/front.png' }]);
  expect(event!.photoUri).toMatch(/^https?:.+\/uploads\/front\.png$/);
});

it("fails when customers can't be read, instead of showing an empty history", async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  storedEntries.set('app_mode', 'offline');
  storedEntries.set('local_customers', '[{"id":"local_1"');
  await expect(loadHistory('local_1')).rejects.toThrow();
  storedEntries.set('local_customers', '[]');
  expect(await loadHistory('local_1')).toEqual({ customer: null, events: [], isWhole: true });
});
