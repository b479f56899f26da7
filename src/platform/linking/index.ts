import { Linking } from 'react-native';

/** Rejects if no installed app accepts the link. */
export async function openLink(url: string): Promise<void> {
  await Linking.openURL(url);
}

/** Opens the app's own page in the system settings. */
export const openSystemSettings = (): Promise<void> => Linking.openSettings();
