import { expect, it } from 'vitest';

import { clearSessionForLogout } from '@/core/guards/signOut';
import { setAppMode } from '@/core/session/connectionMode';
import { clearNetSession, getNetUser, saveNetUser } from '@/core/session/netToken';
import { companyForTests, eventually, restartApp, signInOnPhone } from '@/core/testing';

import {
  addLocalCustomer,
  clearLocalCustomers,
  getLocalCustomers,
  readLocalCustomersRaw,
  saveDraftCustomer,
  saveLocalCustomers,
  updateLocalCustomer,
} from '..';

const company = await companyForTests();
const [WANG, LI] = ['13900000005', '13900000006'];

const phones = async () => (await readLocalCustomersRaw()).map(({ phone }) => phone);

// This test has to come first. The phones of later ones lack the key that the running app has encrypted its
// queue with.
it('removes a completed draft, but not a later one, even if the app ends during the save', async () => {
  await signInOnPhone(company, WANG);
  const customer = await addLocalCustomer({ shop_sign_name: '天山酒店' });
  await saveDraftCustomer({ ...customer, wechat: 'wx' });
  const draft = (await readLocalCustomersRaw()).find(({ draft_of }) => draft_of === customer.id)!;
  company.faults.hold(/^PUT .*customers/);
  void updateLocalCustomer(draft.id, { wechat: 'wx' });
  await eventually(() => expect(company.requests.at(-1)?.method).toBe('PUT'));
  await restartApp();
  company.faults.clear();
  const again = await import('..');
  const shown = async () =>
    (await again.readCustomerList(undefined, { unfinishedChanges: true })).customers.map(({ id }) => id);
  expect(await shown()).not.toContain(draft.id);
  await again.saveDraftCustomer({ ...customer, department: '工程部' });
  expect(await again.flushPendingCustomerOps()).toMatchObject({ done: 1, failed: 0 });
  expect(await shown()).not.toContain(draft.id);
  expect(await again.readLocalCustomersRaw()).toMatchObject([
    { draft_of: customer.id, department: '工程部' },
  ]);
});

it('shows a draft of the network edition only to its account', async () => {
  await signInOnPhone(company, WANG);
  await saveDraftCustomer({ shop_sign_name: '连锁店', phone: '13800000001' });
  const [draft] = await readLocalCustomersRaw();

  await signInOnPhone(company, LI);
  expect((await getLocalCustomers()).map(({ id }) => id)).not.toContain(draft!.id);
  await saveDraftCustomer({ shop_sign_name: '连锁店', phone: '' });
  expect(await phones()).toEqual(['']);

  await setAppMode('offline');
  expect(await getLocalCustomers()).toEqual([]);
  await saveLocalCustomers([{ id: draft!.id, phone: '覆盖' }]);

  await setAppMode('network');
  await signInOnPhone(company, WANG);
  expect(await phones()).toEqual(['13800000001']);
});

it('keeps drafts of both editions separate even with the same shop name', async () => {
  await setAppMode('offline');
  await saveDraftCustomer({ shop_sign_name: '连锁店', phone: '13800000001' });
  await setAppMode('network');
  await signInOnPhone(company, WANG);
  await saveDraftCustomer({ shop_sign_name: '连锁店', wechat: 'wx' });
  expect(await phones()).toEqual([undefined]);
  await setAppMode('offline');
  expect(await phones()).toEqual(['13800000001']);
});

it('clearing customers removes own and offline drafts, but not those of other accounts', async () => {
  await signInOnPhone(company, WANG);
  await saveDraftCustomer({ shop_sign_name: '店', phone: '13800000001' });
  await setAppMode('offline');
  await saveDraftCustomer({ shop_sign_name: '店', phone: '13800000002' });
  await setAppMode('network');
  await signInOnPhone(company, LI);
  await saveDraftCustomer({ shop_sign_name: '店', phone: '13800000003' });
  await clearLocalCustomers();
  expect(await phones()).toEqual([]);
  await setAppMode('offline');
  expect(await phones()).toEqual([]);
  await setAppMode('network');
  await signInOnPhone(company, WANG);
  expect(await phones()).toEqual(['13800000001']);
});

it.each<[string, () => Promise<unknown>]>([
  ['the backend', clearNetSession],
  ['an update', () => clearSessionForLogout('network')],
])('keeps a draft for its account after %s ended the session', async (_, end) => {
  const signIn = async () => {
    await signInOnPhone(company, WANG);
    // Some backends use numbers as account ids.
    await saveNetUser({ ...(await getNetUser())!, id: 7 });
  };
  await signIn();
  expect(await phones()).toEqual([]);
  await end();
  await saveDraftCustomer({ shop_sign_name: '店', phone: '13800000001' });
  await signInOnPhone(company, LI);
  expect(await phones()).toEqual([]);
  await signIn();
  expect(await phones()).toEqual(['13800000001']);
});

it.each([
  [{ phone: '13800000002' }, 2],
  [{ address: '解放路' }, 2],
  [{ phone: '', address: '人民路 ' }, 1],
])('a second draft for the same shop with %o results in %i draft(s)', async (second, count) => {
  await setAppMode('offline');
  await saveDraftCustomer({ shop_sign_name: '连锁店', phone: '13800000001', address: '人民路' });
  await saveDraftCustomer({ shop_sign_name: '连锁店', ...second });
  expect(await phones()).toHaveLength(count);
});

it('merges drafts with the same shop name only if nothing tells the shops apart', async () => {
  await setAppMode('offline');
  await saveDraftCustomer({ shop_sign_name: '加油站', contact_name: '王经理', phone: '13800000001' });
  await saveDraftCustomer({ shop_sign_name: '加油站', contact_name: '李经理' });
  await saveDraftCustomer({ shop_sign_name: '加油站', contact_name: '王经理', wechat: 'wx' });
  await saveDraftCustomer({ shop_sign_name: '加油站', contact_name: '王建国', phone: '13800000001' });
  expect(await readLocalCustomersRaw()).toMatchObject([
    { contact_name: '王建国', phone: '13800000001', wechat: 'wx' },
    { contact_name: '李经理' },
  ]);
});
