import { openBrowserAsync } from 'expo-web-browser';

/** Shows a web page over the app. Rejects when the phone has no browser that can. */
export async function openInAppBrowser(url: string): Promise<void> {
  await openBrowserAsync(url);
}
