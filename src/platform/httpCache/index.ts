/**
 * Headers for every request. Without them, the phone would store the answers unencrypted in a folder that
 * neither a sign-out nor a wipe empties. Browsers don't need them: they store another server's answers only if
 * it allows that, and this header would cost an extra preflight request.
 */
export const noStoreHeaders: Readonly<Record<string, string>> = { 'Cache-Control': 'no-store' };
