import { onNewPhone } from '../node/newPhone';
import type { PermissionKind, PermissionState, Rationale } from './types';

/** The state of each permission (granted by default), and the state that a request changes it to. */
export const permissionStates = new Map<PermissionKind, PermissionState>();
export const permissionAnswers = new Map<PermissionKind, PermissionState>();
export const askedPermissions: { kind: PermissionKind; rationale?: Rationale }[] = [];

onNewPhone(() => {
  permissionStates.clear();
  permissionAnswers.clear();
  askedPermissions.length = 0;
});

export const permissionState = async (kind: PermissionKind): Promise<PermissionState> =>
  permissionStates.get(kind) ?? 'granted';

export const checkPermission = async (kind: PermissionKind): Promise<boolean> =>
  (await permissionState(kind)) === 'granted';

export async function requestPermission(kind: PermissionKind, rationale?: Rationale): Promise<boolean> {
  askedPermissions.push({ kind, rationale });
  const answer = permissionAnswers.get(kind);
  if (answer) permissionStates.set(kind, answer);
  return checkPermission(kind);
}
