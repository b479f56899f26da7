let isAsked = false;

/**
 * Asks the browser to keep the app's data, which it may otherwise delete when space runs low. Call this when
 * data of the user's is stored.
 */
export function requestPersistentStorage(): void {
  if (isAsked) return;
  isAsked = true;
  // Missing on a page without HTTPS.
  void navigator.storage?.persist?.().catch(() => undefined);
}
