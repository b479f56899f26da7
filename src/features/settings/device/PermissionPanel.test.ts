import { expect, it, onTestFinished, vi } from 'vitest';

import * as permissions from '@/platform/permissions/index.node';
import { askedPermissions, permissionAnswers, permissionStates } from '@/platform/permissions/index.node';

import { PermissionPanel } from './PermissionPanel';

it.each([
  [false, 'granted', 0, ['申请相册权限'], false],
  [true, 'granted', 1, ['申请相册权限'], true],
  [true, 'blocked', 1, ['申请相册权限', '相册权限未开启'], false],
] as const)(
  'with the answers %s in the app and %s on the phone, requests the permission %i times',
  async (yes, answer, asked, questions, isGranted) => {
    permissionStates.set('photos', 'undetermined');
    permissionAnswers.set('photos', answer);
    const titles: string[] = [];
    const ask = async (title: string) => titles.push(title) > 0 && yes;
    const panel = new PermissionPanel({ showConfirm: ask, showWarning: ask });
    await panel.query();
    await panel.handlePermissionPress('media', '相册权限', '');
    expect([askedPermissions.length, titles]).toEqual([asked, questions]);
    expect(panel.current()).toMatchObject({ granted: { media: isGranted, camera: true }, requesting: null });
  },
);

it('stops waiting for a request that is never answered', async () => {
  vi.useFakeTimers();
  const silent = vi.spyOn(permissions, 'requestPermission').mockReturnValue(new Promise(() => {}));
  onTestFinished(() => {
    silent.mockRestore();
    vi.useRealTimers();
  });
  const panel = new PermissionPanel({ showConfirm: async () => true, showWarning: async () => true });
  void panel.handlePermissionPress('camera', '相机权限', '');
  await vi.advanceTimersByTimeAsync(7999);
  expect(panel.current().requesting).toBe('camera');
  await vi.advanceTimersByTimeAsync(1);
  expect(panel.current().requesting).toBeNull();
});
