import { startActivityAsync } from 'expo-intent-launcher';

const GRANT_READ_PERMISSION = 1;

/** A refusal comes at once; what hasn't failed after this time has been launched. */
const LAUNCHED_AFTER_MS = 1_000;

/** Lets the phone's app for this type show a file, by its `content:` address. Fails when there is none. */
export async function viewContent(data: string, type: string): Promise<void> {
  const intent = { data, type, flags: GRANT_READ_PERMISSION };
  // This ends only when the user leaves that app.
  const viewing = startActivityAsync('android.intent.action.VIEW', intent);
  await Promise.race([viewing, new Promise((resolve) => setTimeout(resolve, LAUNCHED_AFTER_MS))]);
}
