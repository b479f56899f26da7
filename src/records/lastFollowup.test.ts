import { beforeEach, expect, it } from 'vitest';

import { setAppMode } from '@/core/connectionMode';
import { resetMemoryCaches } from '@/core/memoryCaches';

import { addLocalCustomer } from './customers';
import { buildLastFollowupSnapshot } from './lastFollowup';
import { addLocalVisit } from './visits';

beforeEach(async () => {
  resetMemoryCaches();
  await setAppMode('offline');
});

it('the snapshot follows the visits at once', async () => {
  expect(await buildLastFollowupSnapshot()).toEqual({});
  const { id } = await addLocalCustomer({ shop_sign_name: '新华超市' });
  await addLocalVisit(id, { visitDate: '2026-03-04', content: '门口见面', status: '有意向' });
  await addLocalVisit(id, { visitDate: '2026-03-05', visitType: '电话拜访' });
  expect(await buildLastFollowupSnapshot()).toEqual({
    [id]: { date: '2026-03-05', note: '门口见面', status: '有意向' },
  });
});
