import { afterEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { userName } from '@/core/session/signedIn';
import { type CreatorFilter, emptyFilter, normalizeFilter } from '@/records/people/filter';

import { photoRecord } from '../testing';
import { canDeleteRecord, filterPhotos, type PhotoFilter, type PhotoUser } from './photoFilter';
import { PhotoList } from './PhotoList';
import { formatTime, galleryOf } from './photoLook';

afterEach(() => void vi.useRealTimers());

const ALL: PhotoFilter = { chip: 'all', customStart: '', customEnd: '', people: emptyFilter(), search: '' };
const ME: PhotoUser = { id: 'me', groupId: 'g1', teamId: 't1', isAdmin: false };
const MEMBERS = {
  names: {},
  groups: { me: 'g1', mate: 'g1', next: 'g2', far: 'g3' },
  teams: { me: 't1', mate: 't1', next: 't1', far: 't2' },
};

it.each<[Partial<PhotoFilter>, string]>([
  [{ chip: 'today' }, 'sunday'],
  [{ chip: 'yesterday' }, 'saturday'],
  [{ chip: 'thisWeek' }, 'sunday saturday monday'],
  [{ chip: 'thisMonth' }, 'sunday saturday monday first'],
  [{ chip: 'custom', customStart: '2026-03-07', customEnd: '2026-03-07' }, 'saturday'],
  [{ chip: 'custom', customEnd: '2026-03-01' }, 'first february'],
  [{ chip: 'custom', customStart: '2026-02-30' }, ''],
  [{ search: 'MON' }, 'monday'],
])('on a Sunday, %j shows by the time of capture: %s', (filter, shown) => {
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
  const addresses = filterPhotos(records, { ...ALL, ...filter }, ME, MEMBERS).map(({ address }) => address);
  expect(addresses.join(' ')).toBe(shown);
});

const byPerson = ['me', 'mate', 'next', 'far', 'unknown'].map((userId) =>
  photoRecord({ userId, photoUri: `/uploads/${userId}.jpg` }),
);
const owners = (records: typeof byPerson) => records.map(({ userId }) => userId).join(' ');

it.each<[Partial<CreatorFilter>, Partial<PhotoUser>, string]>([
  [{ scope: 'all' }, {}, 'me mate unknown'],
  [{}, { isAdmin: true }, 'me mate next far unknown'],
  [{ scope: 'self' }, {}, 'me'],
  [{ scope: 'self' }, { groupId: '' }, 'me mate next far unknown'],
  [{ scope: 'team_view' }, {}, 'me mate next unknown'],
  [{ scope: 'team_view', selectedTeamIds: ['t2'] }, {}, 'far'],
  [{ scope: 'group_view', selectedGroupIds: ['g2'] }, {}, 'next unknown'],
  [{ scope: 'team', selectedCreators: ['far', 'me'] }, {}, 'me far'],
  [{ scope: 'group', selectedCreators: ['far'] }, {}, 'me mate unknown'],
])('the people filter %j shows to %j: %s', (people, user, shown) => {
  const filter = { ...ALL, people: { ...emptyFilter(), ...people } };
  expect(owners(filterPhotos(byPerson, filter, { ...ME, ...user }, MEMBERS))).toBe(shown);
});

it.each([
  ['王磊', 'unsigned'],
  ['李娜', 'restored'],
])('offline, %s picked by name shows the %s photo', async (name, shown) => {
  await setAppMode('offline');
  await userName.write('王磊');
  const list = new PhotoList();
  await list.loadPeople();
  list.narrow({ chip: 'all', people: normalizeFilter({ scope: 'team', selectedCreator: name }) });
  const records = [
    photoRecord({ address: 'unsigned', userId: '', uploaderName: '' }),
    photoRecord({ address: 'restored', userId: '13900000002', uploaderName: '李娜' }),
  ];
  const { filter, user, members } = list.current();
  expect(filterPhotos(records, filter, user, members)).toMatchObject([{ address: shown }]);
});

it.each<[PhotoUser | null, string]>([
  [ME, 'me mate here'],
  [{ ...ME, groupId: '' }, 'me here'],
  [{ ...ME, isAdmin: true }, 'me mate next far unknown here'],
  [null, 'here'],
])('%j may delete the photos of %s', (user, deletable) => {
  const records = [...byPerson, photoRecord({ userId: 'here' })];
  expect(owners(records.filter((record) => canDeleteRecord(record, user, MEMBERS)))).toBe(deletable);
});

it('the viewer counts only records with a picture, and only those on the phone while uploads are off', () => {
  const records = [photoRecord({ photoUri: '' }), byPerson[0]!, photoRecord()];
  expect(galleryOf(records, records[2]!, true)).toMatchObject({ index: 1, photos: { length: 2 } });
  expect(galleryOf(records, records[1]!, false)).toMatchObject({
    index: 0,
    photos: [{ key: records[2]!.id }],
  });
});

it('shows a time with its weekday, and what is none as it is', () => {
  expect(['2024-03-07T09:05:02', '那天', ''].map(formatTime)).toEqual([
    '2024年03月07日 星期四 09:05',
    '那天',
    '',
  ]);
});
