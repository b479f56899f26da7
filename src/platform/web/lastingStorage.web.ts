let isAsked = false;

/**
 * The browser may clear what a page has stored when room gets short, unless it has agreed to keep it. To be called when
 * something of the user's is stored.
 */
export function askForLastingStorage(): void {
  if (isAsked) return;
  isAsked = true;
  // Missing where the page came over an open line.
  void navigator.storage?.persist?.().catch(() => undefined);
}
