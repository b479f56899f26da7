import { expect, it } from 'vitest';

import { ServiceTime } from './time';

const at = (now: string, zone = 'Asia/Shanghai') => new ServiceTime(() => Date.parse(now), zone);

it.each([
  ['Asia/Shanghai', '2026-03-06T02:30:00+08:00'],
  ['Asia/Kolkata', '2026-03-06T00:00:00+05:30'],
  ['America/New_York', '2026-03-05T13:30:00-05:00'],
])('formats times with the offset of %s', (zone, text) => {
  const time = at('2026-03-05T18:30:00.900Z', zone);
  expect(time.iso()).toBe(text);
  expect(time.day()).toBe(text.slice(0, 10));
  expect(time.iso(time.parse(text)!)).toBe(text);
});

it.each([
  ['2026-03-06', '2026-03-06T00:00:00+08:00'],
  ['2026-03-06 09:30', '2026-03-06T09:30:00+08:00'],
  ['2026-03-06T09:30:15.250', '2026-03-06T09:30:15+08:00'],
  ['2026-03-06T01:30:00.000Z', '2026-03-06T09:30:00+08:00'],
  ['2026-02-30', null],
  ['2026-02-30T10:00:00Z', null],
  ['2026-13-01', null],
  ['tomorrow', null],
  [null, null],
])('parses %s', (text, moment) => {
  const time = at('2026-03-06T00:00:00Z');
  const ms = time.parse(text);
  expect(ms === null ? null : time.iso(ms)).toBe(moment);
});
