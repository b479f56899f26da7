import { afterEach, expect, it, vi } from 'vitest';

import { shownPeople } from '@/records/people/testing';
import type { Viewer } from '@/records/people/viewer';

import { photoRecord } from '../testing';
import { canDeleteRecord, filterPhotos, type PhotoFilter } from './photoFilter';
import { formatTime, galleryOf } from './photoLook';

afterEach(() => void vi.useRealTimers());

const ALL: PhotoFilter = { chip: 'all', customStart: '', customEnd: '', search: '' };
const ME = { isNetwork: true, id: 'me', groupId: 'g1', teamId: 't1' };
const MEMBERS = { names: {}, groups: { me: 'g1', mate: 'g1', next: 'g2' }, teams: {} };

it.each<[Partial<PhotoFilter>, string]>([
  [{ chip: 'today' }, 'sunday'],
  [{ chip: 'yesterday' }, 'saturday'],
  [{ chip: 'thisWeek' }, 'sunday saturday monday'],
  [{ chip: 'thisMonth' }, 'sunday saturday monday first'],
  [{ chip: 'custom', customStart: '2026-03-07', customEnd: '2026-03-07' }, 'saturday'],
  [{ chip: 'custom', customEnd: '2026-03-01' }, 'first february'],
  [{ chip: 'custom', customStart: '2026-02-30' }, ''],
  [{ search: 'MON' }, 'monday'],
])('on a Sunday, the filter %j shows the photos taken on: %s', (filter, shown) => {
  vi.setSystemTime(new Date('2026-03-08T10:00:00'));
  const times = {
    sunday: '2026-03-08T00:00:00',
    saturday: '2026-03-07T23:59:59.500',
    monday: '2026-03-02T00:00:00',
    first: '2026-03-01T07:30:00',
    february: '2026-02-28T23:00:00',
  };
  const records = Object.entries(times).map(([address, time]) =>
    photoRecord({ address, timestamp: new Date(time).toISOString() }),
  );
  const addresses = filterPhotos(records, { ...ALL, ...filter }, shownPeople()).map(({ address }) => address);
  expect(addresses.join(' ')).toBe(shown);
});

const byPerson = ['me', 'mate', 'next', 'far', 'unknown'].map((userId) =>
  photoRecord({ userId, photoUri: `/uploads/${userId}.jpg` }),
);
const owners = (records: typeof byPerson) => records.map(({ userId }) => userId).join(' ');

it('shows only photos of the selected people, and none until they are known', () => {
  const group = shownPeople({ scope: 'group' }, ME, MEMBERS);
  expect([group, null].map((people) => owners(filterPhotos(byPerson, ALL, people)))).toEqual(['me mate', '']);
});

it.each([
  ['王磊', 'unsigned'],
  ['李娜', 'restored'],
])('in the offline edition, picking %s shows the %s photo', (name, shown) => {
  const records = [
    photoRecord({ address: 'unsigned', userId: '', uploaderName: '' }),
    photoRecord({ address: 'restored', userId: '13900000002', uploaderName: '李娜' }),
  ];
  const people = shownPeople({ selectedCreators: [name] }, { id: '王磊', name: '王磊' });
  expect(filterPhotos(records, ALL, people)).toMatchObject([{ address: shown }]);
});

it.each<[Partial<Viewer> | null, string]>([
  [ME, 'me mate here'],
  [{ ...ME, groupId: '' }, 'me here'],
  [{ ...ME, role: 'admin' }, 'me mate next far unknown here'],
  [null, 'here'],
])('user %j may delete the photos of %s', (user, deletable) => {
  const people = user && shownPeople({}, user, MEMBERS);
  const records = [...byPerson, photoRecord({ userId: 'here' })];
  expect(owners(records.filter((record) => canDeleteRecord(record, people)))).toBe(deletable);
});

it('the viewer counts only records with a picture, and only local ones while uploads are off', () => {
  const records = [photoRecord({ photoUri: '' }), byPerson[0]!, photoRecord()];
  expect(galleryOf(records, records[2]!, true)).toMatchObject({ index: 1, photos: { length: 2 } });
  expect(galleryOf(records, records[1]!, false)).toMatchObject({
    index: 0,
    photos: [{ key: records[2]!.id }],
  });
});

it('formats a time with its weekday, and leaves other text unchanged', () => {
  expect(['2024-03-07T09:05:02', '那天', ''].map(formatTime)).toEqual([
    '2024年03月07日 星期四 09:05',
    '那天',
    '',
  ]);
});
