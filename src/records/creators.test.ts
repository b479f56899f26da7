import { beforeEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/connectionMode';
import { resetMemoryCaches } from '@/core/memoryCaches';
import { keyValue } from '@/platform/keyValue';

import { getAllCreators } from './creators';
import { addLocalCustomers } from './customers';

beforeEach(async () => {
  resetMemoryCaches();
  await setAppMode('offline');
});

it('lists everybody who made something, once, and the signed-in user', async () => {
  expect(await getAllCreators()).toEqual(['当前用户']);
  await addLocalCustomers(['王磊', 'zhang', '', '王磊', 'Li'].map((created_by) => ({ created_by })));
  await keyValue.set('currentUser', JSON.stringify({ display_name: '', username: '古丽娜' }));
  await keyValue.set('local_user_name', 'Li');
  expect(await getAllCreators()).toEqual(['Li', 'zhang', '古丽娜', '王磊']);
});

it('a source that cannot be read contributes nothing', async () => {
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {});
  await keyValue.set('currentUser', '{torn');
  await keyValue.set('local_user_name', '王磊');
  expect(await getAllCreators()).toEqual(['王磊']);
  expect(warning).toHaveBeenCalledOnce();
});
