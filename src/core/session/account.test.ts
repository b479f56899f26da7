import { expect, it } from 'vitest';

import { secureSet } from '@/core/storage/secureStore';
import { secureFaults } from '@/platform/secureStore/index.node';

import { currentAccount } from './account';
import { clearNetSession, saveNetSession } from './netToken';

const userOf = (id: string) => ({ id, phone: `139${id}`, nickname: '', role: 'user', realName: null });

it("is still the signed-in user's while the secure store can't be read", async () => {
  await saveNetSession('one', null, userOf('1'));
  // As after a restart.
  await secureSet('net_user_info', JSON.stringify(userOf('2')));
  const before = await currentAccount();
  secureFaults.fail = () => true;
  expect([before, await currentAccount()]).toEqual(['2', '2']);
});

it("is the new user's, not the previous one's, if the secure store fails during the sign-in", async () => {
  await saveNetSession('one', null, userOf('1'));
  await clearNetSession();
  secureFaults.fail = (operation, key) => operation === 'set' && key === 'net_user_info';
  await saveNetSession('two', null, userOf('2'));
  expect(await currentAccount()).toBe('2');
});
