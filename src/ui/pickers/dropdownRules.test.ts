import { expect, it } from 'vitest';
import { filterOptions, placeList, type DropdownOption } from './dropdownRules';

const options: DropdownOption[] = [
  { value: '', label: '全部状态' },
  { value: 'hotel', label: '酒店' },
  { value: '全日制学校', label: '学校' },
  { value: 'KTV', label: '娱乐' },
];

it.each([
  ['  ', ['全部状态', '酒店', '学校', '娱乐']],
  ['全', ['全部状态', '学校']],
  [' ktv ', ['全部状态', '娱乐']],
  ['无', ['全部状态']],
])('searching "%s" shows the "all" entry and the matches', (search, labels) => {
  expect(filterOptions(options, search).map(({ label }) => label)).toEqual(labels);
});

it('a search without matches shows nothing if there is no "all" entry', () => {
  expect(filterOptions(options.slice(1), '无')).toEqual([]);
});

const WINDOW = 900;
it.each([
  ['below, in full height', { top: 100 }, 0, { upwards: false, top: 144, height: 260, optionsHeight: 260 }],
  ['below, as high as fits', { top: 640 }, 0, { upwards: false, top: 684, height: 196, optionsHeight: 196 }],
  ['above when below is tight', { top: 750 }, 0, { upwards: true, top: 626, height: 120 }],
  ['below near the top, however tight', { top: 140 }, 700, { upwards: false, top: 184, height: 120 }],
  [
    'above the keyboard',
    { top: 450, searchable: true },
    300,
    { upwards: true, top: 326, optionsHeight: 100 },
  ],
  ['with room for the search field', { top: 100, searchable: true }, 0, { height: 260, optionsHeight: 216 }],
  ['no wider than 400', { top: 100, width: 800 }, 0, { left: 16, width: 400 }],
])(
  'the dropdown list opens %s',
  (_where, { top, searchable, width = 380 }: Trigger, keyboardHeight, place) => {
    const anchor = { top, left: 16, width, height: 40 };
    expect(placeList(anchor, { windowHeight: WINDOW, keyboardHeight, searchable })).toMatchObject(place);
  },
);

type Trigger = { top: number; searchable?: boolean; width?: number };
