import { afterAll, beforeAll, expect, it } from 'vitest';

import { companies } from '../shared/companies';
import { distanceKm } from '../shared/geo';
import { places } from '../shared/places';
import { startOutside } from '../testing';
import { PAGE_KEY } from './mapPlatform';

const KEY = 'a'.repeat(32);

let outside: Awaited<ReturnType<typeof startOutside>>;
beforeAll(async () => void (outside = await startOutside()));
afterAll(() => outside.stop());

async function ask(path: string, query: Record<string, string>) {
  return (
    await fetch(`${outside.url}/v3/${path}?${new URLSearchParams({ output: 'JSON', key: KEY, ...query })}`)
  ).json();
}
async function position(address: string, city = '') {
  const { infocode, geocodes } = await ask('geocode/geo', { address, city });
  if (infocode === '30001') return null;
  expect(infocode).toBe('10000');
  const [lng, lat] = geocodes[0].location.split(',').map(Number);
  return { lng, lat };
}

it('geocodes an address within its county, always to the same place', async () => {
  const yarkand = places.find(({ name }) => name === '莎车县')!;
  const found = (await position('莎车县米夏路40号'))!;
  expect(distanceKm(found, yarkand)).toBeLessThan(4);
  expect(await position('莎车县米夏路40号')).toEqual(found);
  expect(await position('莎车县米夏路41号')).not.toEqual(found);
  expect(distanceKm((await position('米夏路40号', '莎车县'))!, yarkand)).toBeLessThan(4);
  expect(await position('米夏路40号')).toBeNull();
  const [company] = companies;
  expect(await position(company!.name)).toEqual({ lng: company!.lng, lat: company!.lat });
});

it('returns the address of a position and places nearby', async () => {
  const { regeocode } = await ask('geocode/regeo', {
    location: '75.9945,39.4680',
    radius: '1000',
    extensions: 'all',
  });
  expect(regeocode.formatted_address).toMatch(/^新疆维吾尔自治区喀什地区喀什市.+号$/);
  expect(regeocode.addressComponent).toMatchObject({ city: '喀什地区', district: '喀什市' });
  expect(regeocode.pois[0].name).toBe('喀什市人民政府');
  expect(Number(regeocode.pois[0].distance)).toBeLessThan(180);
  const beijing = await ask('geocode/regeo', { location: '116.397428,39.90923', extensions: 'base' });
  expect(beijing.regeocode.addressComponent).toMatchObject({
    province: '北京市',
    city: [],
    district: '东城区',
  });
});

it.each([
  [KEY, '1', '10000'],
  [PAGE_KEY, '0', '10009'],
  ['', '0', '10001'],
])('checks the API key %j', async (key, status, infocode) => {
  expect(await ask('config/district', { key, subdistrict: '0' })).toMatchObject({ status, infocode });
});
