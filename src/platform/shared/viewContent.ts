import { startActivityAsync } from 'expo-intent-launcher';

const GRANT_READ_PERMISSION = 1;

/** A refusal comes at once. If there was none within this time, the other app has opened. */
const LAUNCHED_AFTER_MS = 1_000;

/** Opens a file in the phone's app for this type, by its `content:` address. Rejects if there is none. */
export async function viewContent(data: string, type: string): Promise<void> {
  const intent = { data, type, flags: GRANT_READ_PERMISSION };
  // `viewing` resolves only when the user leaves the other app.
  const viewing = startActivityAsync('android.intent.action.VIEW', intent);
  await Promise.race([viewing, new Promise((resolve) => setTimeout(resolve, LAUNCHED_AFTER_MS))]);
}
