import { expect, it } from 'vitest';

import { restartApp } from '@/core/testing';

import { keepIds } from './recordIds';

it('keeps only the newest id mappings after a restart', async () => {
  await keepIds(Array.from({ length: 2001 }, (_, at) => [`phone${at}`, `there${at}`] as const));
  await restartApp();
  const { presentId, recordIdsRead } = await import('./recordIds');
  await recordIdsRead();
  expect(['phone0', 'phone2000'].map(presentId)).toEqual(['phone0', 'there2000']);
});
