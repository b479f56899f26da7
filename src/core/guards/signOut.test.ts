import { expect, it } from 'vitest';

import { isAppTransitionActive } from '@/core/session/appTransition';
import { setAppMode } from '@/core/session/connectionMode';
import { isNetLoggedIn, saveNetSession, saveNetSessionExpiry } from '@/core/session/netToken';
import { secureSet } from '@/core/storage/secureStore';
import { storedEntries } from '@/platform/keyValue/index.node';
import { notifications, notificationTray } from '@/platform/notifications/index.node';
import { secureEntries } from '@/platform/secureStore/index.node';

import { clearSessionForLogout, isSessionReadyForNotificationNavigation, loginRouteForMode } from './signOut';

const KEPT = { userPhone: '13900000005', app_mode: 'network', agreed_network: 'true', device_id: 'DEV-1' };

it('clears the session, and keeps only what the next sign-in needs', async () => {
  const gone = {
    isLoggedIn: 'true',
    currentUser: '{}',
    force_change_password: '1',
    notified_message_ids_v2: '[1]',
  };
  for (const [key, value] of Object.entries({ ...KEPT, ...gone })) storedEntries.set(key, value);
  await saveNetSession('access', 'refresh', {
    id: '1',
    phone: '',
    nickname: '',
    role: 'user',
    realName: null,
  });
  await saveNetSessionExpiry('2030-01-01T00:00:00Z');
  await secureSet('auth_token', 'older');
  await notifications.schedule({ title: '预约', body: '', data: {}, at: new Date(Date.now() + 1e6) });
  await notifications.schedule({ title: '消息', body: '', data: {}, at: null });
  await notifications.setBadge(3);

  const signedOut = await clearSessionForLogout('network');
  expect(signedOut).toMatchObject({ nextRoute: '/network-login', keptKeys: ['userPhone'] });
  expect(Object.fromEntries(storedEntries)).toEqual(KEPT);
  expect(secureEntries.size).toBe(0);
  expect(await isNetLoggedIn()).toBe(false);
  expect(notificationTray).toMatchObject({ scheduled: new Map(), shown: [], badge: 0 });
  expect(isAppTransitionActive()).toBe(true);
});

it('signs out of the offline edition even when notifications fail', async () => {
  notificationTray.failure = 'no such facility';
  storedEntries.set('clock_in_reminder_notification_id', 'x');
  expect(await clearSessionForLogout('offline')).toMatchObject({ nextRoute: '/login', keptKeys: [] });
  expect(storedEntries.size).toBe(0);
  expect(loginRouteForMode('other')).toBe('/login');
});

it.each([
  ['offline', '1', false, true],
  ['offline', 'yes', true, false],
  ['network', 'true', false, false],
  ['network', '', true, true],
] as const)(
  'opens a tapped notification in the %s edition only when its user is signed in there',
  async (mode, flag, net, ready) => {
    await setAppMode(mode);
    storedEntries.set('isLoggedIn', flag);
    if (net) await saveNetSession('access');
    expect(await isSessionReadyForNotificationNavigation()).toBe(ready);
  },
);
