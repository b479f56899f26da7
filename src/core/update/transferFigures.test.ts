import { expect, it } from 'vitest';

import { fmtEta, fmtMB, fmtSpeed, transferMeter } from './transferFigures';

const MB = 1024 * 1024;

it.each([
  [undefined, '0'],
  [-5, '0'],
  [12.34 * MB, '12.3'],
  [150.4 * MB, '150'],
])('writes %d bytes as %s megabytes', (bytes, text) => expect(fmtMB(bytes)).toBe(text));

it.each([
  [Infinity, '—'],
  [0, '—'],
  [45.2, '46 秒'],
  [119.6, '2 分'],
  [120, '2 分'],
  [125, '2 分 5 秒'],
])('writes a remaining time of %d s as %s', (seconds, text) => expect(fmtEta(seconds)).toBe(text));

it('shows an unknown speed as a dash', () => {
  expect([fmtSpeed(1.26 * MB), fmtSpeed(0)]).toEqual(['1.3 MB/s', '—']);
});

it('smooths the speed, and limits the number of progress reports', () => {
  const meter = transferMeter(0);
  expect(meter(0, 1000, 10)).toMatchObject({ percent: 0, speedBps: 0, etaSeconds: Infinity });
  expect(meter(50, 1000, 100)).toBeNull();
  expect(meter(100, 1000, 500)).toMatchObject({ percent: 10, speedBps: 200, etaSeconds: 4.5 });
  expect(meter(600, 1000, 1000)).toMatchObject({ speedBps: 0.6 * 200 + 0.4 * 1000 });
  expect(meter(996, 1000, 1010)).toMatchObject({ percent: 99.6 });
  expect(meter(1200, 1000, 1020)).toMatchObject({ percent: 100, etaSeconds: Infinity });
});

it('gives no percentage or remaining time when the total size is unknown', () => {
  expect(transferMeter(0)(500, 0, 1000)).toMatchObject({ percent: 0, totalBytes: 0, etaSeconds: Infinity });
});
