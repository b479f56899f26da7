import {
  getServerPhotoAutoClean,
  getServerPhotoSaveMode,
  getServerUploadSwitches,
  getServerUploadSwitchesStrict,
  type UploadSwitches,
} from '@/core/backend/serverSettings';
import { getAppModeOr } from '@/core/session/connectionMode';
import { keyValue } from '@/platform/keyValue';

/** Returns whether pictures are uploaded ("server") or stay on the phone ("local"), as set on the backend. */
export const getPhotoStorageMode = getServerPhotoSaveMode;
/** Stores a mode that has no effect, since the backend decides. Offered to features; none calls it. */
export const setPhotoStorageMode = (mode: 'server' | 'local'): Promise<void> =>
  keyValue.set('photo_storage_mode', mode);

/** Offered to features; none calls it. */
export const getPhotoAutoClean = getServerPhotoAutoClean;

const isOn = ({ enabled, camera }: UploadSwitches) => enabled && camera;
const isOffline = async () => (await getAppModeOr('network')) === 'offline';

/** Returns whether the backend accepts pictures from the camera; true when unknown. */
export const isCameraUploadOn = async (): Promise<boolean> =>
  !(await isOffline()) && isOn(await getServerUploadSwitches());

/** Returns null when unknown. */
export async function isCameraUploadOnStrict(): Promise<boolean | null> {
  if (await isOffline()) return false;
  const switches = await getServerUploadSwitchesStrict();
  return switches && isOn(switches);
}

export async function arePhotosUploaded(): Promise<boolean> {
  const [mode, isUploadOn] = await Promise.all([getPhotoStorageMode(), isCameraUploadOn()]);
  return mode === 'server' && isUploadOn;
}
