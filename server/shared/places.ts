import { createHash } from 'node:crypto';

import { companies } from './companies';
import { distanceKm, type Point } from './geo';

/** A county, a county-level city or a district, with the position of its centre. */
export interface Place extends Point {
  name: string;
  province: string;
  /** Prefecture-level area; empty in a municipality. */
  prefecture: string;
  adcode: string;
}

const XINJIANG = '新疆维吾尔自治区';

type Row = [name: string, adcode: string, lng: number, lat: number];

const areas: [province: string, prefecture: string, rows: Row[]][] = [
  [
    XINJIANG,
    '喀什地区',
    [
      ['喀什市', '653101', 75.9938, 39.4677],
      ['疏附县', '653121', 75.8628, 39.3753],
      ['疏勒县', '653122', 76.0482, 39.4017],
      ['英吉沙县', '653123', 76.1757, 38.9304],
      ['泽普县', '653124', 77.2596, 38.1854],
      ['莎车县', '653125', 77.2459, 38.4144],
      ['叶城县', '653126', 77.4136, 37.8829],
      ['麦盖提县', '653127', 77.6101, 38.9016],
      ['岳普湖县', '653128', 76.7732, 39.2201],
      ['伽师县', '653129', 76.7237, 39.4883],
      ['巴楚县', '653130', 78.5494, 39.7853],
      ['塔什库尔干塔吉克自治县', '653131', 75.2299, 37.7722],
    ],
  ],
  [
    XINJIANG,
    '阿克苏地区',
    [
      ['阿克苏市', '652901', 80.2634, 41.1684],
      ['库车市', '652902', 82.9621, 41.7179],
      ['温宿县', '652922', 80.2389, 41.2769],
      ['沙雅县', '652924', 82.7819, 41.2217],
      ['新和县', '652925', 82.6092, 41.5478],
      ['拜城县', '652926', 81.8742, 41.7986],
      ['乌什县', '652927', 79.2246, 41.2144],
      ['阿瓦提县', '652928', 80.3731, 40.6439],
      ['柯坪县', '652929', 79.0479, 40.5081],
    ],
  ],
  [
    XINJIANG,
    '克孜勒苏柯尔克孜自治州',
    [
      ['阿图什市', '653001', 76.1685, 39.7165],
      ['阿克陶县', '653022', 75.9473, 39.1479],
      ['阿合奇县', '653023', 78.4462, 40.9369],
      ['乌恰县', '653024', 75.2592, 39.7196],
    ],
  ],
  [
    XINJIANG,
    '和田地区',
    [
      ['和田市', '653201', 79.9136, 37.1122],
      ['和田县', '653221', 79.8193, 37.1201],
      ['墨玉县', '653222', 79.7286, 37.2774],
      ['皮山县', '653223', 78.2836, 37.6213],
      ['洛浦县', '653224', 80.1889, 37.0735],
      ['策勒县', '653225', 80.8062, 36.9983],
      ['于田县', '653226', 81.6774, 36.8573],
      ['民丰县', '653227', 82.6959, 37.0641],
    ],
  ],
  [
    XINJIANG,
    '巴音郭楞蒙古自治州',
    [
      ['库尔勒市', '652801', 86.1746, 41.7259],
      ['轮台县', '652822', 84.2522, 41.7777],
      ['焉耆回族自治县', '652826', 86.5741, 42.0595],
    ],
  ],
  [XINJIANG, '伊犁哈萨克自治州', [['伊宁市', '654002', 81.2777, 43.9082]]],
  [XINJIANG, '昌吉回族自治州', [['昌吉市', '652301', 87.2678, 44.0144]]],
  [
    XINJIANG,
    '乌鲁木齐市',
    [
      ['天山区', '650102', 87.6316, 43.7942],
      ['沙依巴克区', '650103', 87.5982, 43.8009],
      ['新市区', '650104', 87.5693, 43.8554],
    ],
  ],
  ['北京市', '', [['东城区', '110101', 116.4164, 39.9285]]],
];

export const places: readonly Place[] = areas.flatMap(([province, prefecture, rows]) =>
  rows.map(([name, adcode, lng, lat]) => ({ name, province, prefecture, adcode, lng, lat })),
);

/** Finds the capital of a prefecture, the first in its list, for addresses without a county or city. */
const seatIn = (text: string) => places.find(({ prefecture }) => prefecture && text.includes(prefecture));

/** Positions of one county lie within about two kilometres of its centre. */
const SPREAD = 0.02;

/** Returns two numbers from -1 to 1 that are always the same for a text. */
function scatter(text: string): [number, number] {
  const digest = createHash('md5').update(text).digest();
  return [digest.readInt16BE(0) / 0x8000, digest.readInt16BE(2) / 0x8000];
}

const rounded = (degrees: number) => Math.round(degrees * 1e6) / 1e6;

interface Located extends Point {
  place: Place;
}

/**
 * Returns the position of an address or company name, or null if it can't be found. Registered companies are
 * found by name; otherwise the longest county or city name in the text counts. The same text always has the
 * same position.
 */
export function locate(text: string): Located | null {
  const company = companies.find(({ name }) => text.includes(name));
  if (company) return { lng: company.lng, lat: company.lat, place: nearestPlace(company) };
  const [place] = places
    .filter(({ name }) => text.includes(name))
    .sort((a, b) => b.name.length - a.name.length);
  const found = place ?? seatIn(text);
  if (!found) return null;
  const [east, north] = scatter(text);
  return { lng: rounded(found.lng + east * SPREAD), lat: rounded(found.lat + north * SPREAD), place: found };
}

export const nearestPlace = (point: Point): Place =>
  places.reduce((best, place) => (distanceKm(place, point) < distanceKm(best, point) ? place : best));
