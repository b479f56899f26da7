import { registerDevice } from '../web/device.web';
import { deviceStore } from '../web/deviceStore.web';
import { agreesTo } from './rationale';
import type { PermissionKind, PermissionState, Rationale } from './types';

const answers = new Map<PermissionKind, PermissionState>();
const asked: PermissionKind[] = [];
const entryOf = (kind: PermissionKind) => `permission:${kind}`;

const fromBrowser = (state: string): PermissionState =>
  state === 'granted' ? 'granted' : state === 'denied' ? 'blocked' : 'undetermined';

async function browserState(name: string): Promise<PermissionState> {
  const status = await navigator.permissions.query({ name: name as PermissionName }).catch(() => null);
  return fromBrowser(status?.state ?? 'prompt');
}

/** The permissions that a browser has as well. */
const browser: Partial<
  Record<PermissionKind, { state(): Promise<PermissionState>; ask(): Promise<unknown> }>
> = {
  camera: {
    state: () => browserState('camera'),
    ask: async () => {
      const stream = await navigator.mediaDevices.getUserMedia({ video: true });
      stream.getTracks().forEach((track) => track.stop());
    },
  },
  location: {
    state: () => browserState('geolocation'),
    ask: () => new Promise((resolve) => navigator.geolocation.getCurrentPosition(resolve, resolve)),
  },
  // The browsers of some phones have no notifications.
  ...('Notification' in globalThis && {
    notifications: {
      state: async () => fromBrowser(Notification.permission),
      ask: () => Notification.requestPermission(),
    },
  }),
};

export async function permissionState(kind: PermissionKind): Promise<PermissionState> {
  return (
    (await deviceStore.get<PermissionState>(entryOf(kind))) ??
    (await browser[kind]?.state()) ??
    'undetermined'
  );
}

export const checkPermission = async (kind: PermissionKind): Promise<boolean> =>
  (await permissionState(kind)) === 'granted';

export async function requestPermission(kind: PermissionKind, rationale?: Rationale): Promise<boolean> {
  const before = await permissionState(kind);
  if (before === 'granted' || before === 'blocked') return before === 'granted';
  if (rationale && before === 'denied' && !(await agreesTo(rationale))) return false;
  asked.push(kind);
  const given = answers.get(kind);
  if (given || !browser[kind]) await deviceStore.put(entryOf(kind), given ?? 'granted');
  else await browser[kind].ask().catch(() => undefined);
  return checkPermission(kind);
}

registerDevice('permissions', {
  asked,
  answer: (kind: PermissionKind, state: PermissionState) => void answers.set(kind, state),
  set: (kind: PermissionKind, state: PermissionState) => deviceStore.put(entryOf(kind), state),
});
