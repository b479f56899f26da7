import * as Calendar from 'expo-calendar/legacy';
import * as Location from 'expo-location';
import * as MediaLibrary from 'expo-media-library/legacy';
import * as Notifications from 'expo-notifications';
import type { PermissionResponse } from 'expo';
import { Camera } from 'expo-camera';
import { PermissionsAndroid, Platform } from 'react-native';

import { withSystemScreen } from '../appState/systemScreen';
import { agreesTo } from './rationale';
import type { PermissionKind, PermissionState, Rationale } from './types';

/** From this Android API level on, every app may add files to the shared download folder. */
const FREE_DOWNLOAD_FOLDER = 30;
const WRITE_STORAGE = PermissionsAndroid.PERMISSIONS.WRITE_EXTERNAL_STORAGE;

type Answer = Pick<PermissionResponse, 'granted' | 'canAskAgain' | 'status'>;
type Source = { check: () => Promise<Answer>; ask: () => Promise<Answer> };

const answer = (granted: boolean, canAskAgain = true) =>
  ({ granted, canAskAgain, status: granted ? 'granted' : 'denied' }) as Answer;

const sources: Record<PermissionKind, Source> = {
  camera: { check: Camera.getCameraPermissionsAsync, ask: Camera.requestCameraPermissionsAsync },
  location: {
    check: Location.getForegroundPermissionsAsync,
    ask: async () => {
      const { granted, canAskAgain, android } = await Location.requestForegroundPermissionsAsync();
      return answer(granted && android?.accuracy === 'fine', canAskAgain);
    },
  },
  notifications: { check: Notifications.getPermissionsAsync, ask: Notifications.requestPermissionsAsync },
  calendar: { check: Calendar.getCalendarPermissionsAsync, ask: Calendar.requestCalendarPermissionsAsync },
  photos: {
    check: () => MediaLibrary.getPermissionsAsync(false, ['photo']),
    ask: () => MediaLibrary.requestPermissionsAsync(false, ['photo']),
  },
  storage: {
    check: async () =>
      answer(
        Number(Platform.Version) >= FREE_DOWNLOAD_FOLDER || (await PermissionsAndroid.check(WRITE_STORAGE)),
      ),
    ask: async () => {
      if (await checkPermission('storage')) return answer(true);
      return answer((await PermissionsAndroid.request(WRITE_STORAGE)) === PermissionsAndroid.RESULTS.GRANTED);
    },
  },
};

export async function permissionState(kind: PermissionKind): Promise<PermissionState> {
  const { granted, canAskAgain, status } = await sources[kind].check();
  if (granted) return 'granted';
  if (!canAskAgain) return 'blocked';
  return status === 'undetermined' ? 'undetermined' : 'denied';
}

/** Accepts an approximate location, while `requestPermission` requires the precise one. */
export const checkPermission = async (kind: PermissionKind): Promise<boolean> =>
  (await permissionState(kind)) === 'granted';

export async function requestPermission(kind: PermissionKind, rationale?: Rationale): Promise<boolean> {
  if (rationale && (await permissionState(kind)) === 'denied' && !(await agreesTo(rationale))) return false;
  return (await withSystemScreen(sources[kind].ask)).granted;
}
