import { useEffect, useEffectEvent, useState } from 'react';

import { onAppState } from '@/platform/appState';
import { openSystemSettings } from '@/platform/linking';
import { permissionState, requestPermission } from '@/platform/permissions';
import type { PermissionState } from '@/platform/permissions/types';
import { useAlert } from '@/ui';

const readState = (): Promise<PermissionState> => permissionState('camera').catch(() => 'denied');

/**
 * Returns the state of the camera permission; `isGranted` is null until the system has answered. The
 * permission is checked again on each return to the app, since the user may have changed it in the settings.
 */
export function useCameraPermission(isInFront: boolean) {
  const [state, setState] = useState<PermissionState | null>(null);
  useEffect(() => {
    if (!isInFront) return;
    void readState().then(setState);
    return onAppState((app) => app === 'active' && void readState().then(setState));
  }, [isInFront]);

  const { showWarning } = useAlert();
  const warn = useEffectEvent(() => void showWarning('需要相机权限', '需要相机权限才可以拍照'));
  const isRefused = state === 'denied' || state === 'blocked';
  useEffect(() => {
    if (isRefused) warn();
  }, [isRefused]);

  const ask = async () => {
    const isGranted = await requestPermission('camera').catch(() => false);
    // The system doesn't ask again. The user can only change this in the settings.
    if (!isGranted && state === 'blocked') await openSystemSettings().catch(() => undefined);
    setState(await readState());
  };
  return { isGranted: state === null ? null : state === 'granted', ask };
}
