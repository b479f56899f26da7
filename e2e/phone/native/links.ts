import type { Engine } from '../engine/Engine';

/** Records what the app hands to other apps: links, pages for the browser, intents. */
export function links(engine: Engine) {
  const state = {
    /** Addresses, oldest first; of an intent without one, its action. */
    opened: [] as string[],
    /** The schemes that an installed app takes. */
    schemes: ['http', 'https', 'tel'],
    /** An installed app shows PDF files. */
    hasReader: true,
  };
  const isTaken = (url: string) => state.schemes.includes(url.split(':')[0] ?? '');

  async function open(url: string): Promise<void> {
    if (!isTaken(url)) throw new Error(`Could not open URL '${url}': No Activity found to handle Intent`);
    state.opened.push(url);
  }

  engine.nativeModule('IntentAndroid', {
    getInitialURL: async () => null,
    canOpenURL: async (url: string) => isTaken(url),
    openURL: open,
    openSettings: async () => void state.opened.push('android.settings.APPLICATION_DETAILS_SETTINGS'),
  });
  engine.expoModule('ExpoLinking', { getLinkingURL: () => null });
  engine.expoModule('ExpoWebBrowser', {
    openBrowserAsync: (url: string) => open(url).then(() => ({ type: 'opened' })),
  });
  engine.expoModule('ExpoIntentLauncher', {
    async startActivity(action: string, { data, type }: { data?: string; type?: string }) {
      if (type === 'application/pdf' && !state.hasReader)
        throw new Error('No Activity found to handle Intent');
      state.opened.push(data ?? action);
      return { resultCode: 0 };
    },
  });
  return state;
}
