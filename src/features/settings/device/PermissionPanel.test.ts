import { expect, it } from 'vitest';

import { askedPermissions, permissionAnswers, permissionStates } from '@/platform/permissions/index.node';

import { PermissionPanel } from './PermissionPanel';

it.each([
  [false, 'granted', 0, ['申请相册权限'], false],
  [true, 'granted', 1, ['申请相册权限'], true],
  [true, 'blocked', 1, ['申请相册权限', '相册权限未开启'], false],
] as const)(
  'with the answers %s and %s asks the phone %i times',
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
