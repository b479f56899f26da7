import { Linking } from 'react-native';

/** Rejects when no app on the phone takes the link. */
export async function openLink(url: string): Promise<void> {
  await Linking.openURL(url);
}

/** The app's own page in the system settings. */
export const openSystemSettings = (): Promise<void> => Linking.openSettings();
