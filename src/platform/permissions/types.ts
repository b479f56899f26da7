/** `storage` is the shared download folder, `photos` the gallery. */
export type PermissionKind = 'camera' | 'location' | 'notifications' | 'calendar' | 'photos' | 'storage';

/** `denied` may be asked again, `blocked` only be changed in the system settings. */
export type PermissionState = 'granted' | 'denied' | 'undetermined' | 'blocked';

/** Explanation that is shown before the system's own question, when the user has refused once. */
export interface Rationale {
  title: string;
  message: string;
  buttonPositive: string;
  buttonNegative: string;
}
