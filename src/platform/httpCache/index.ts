/**
 * Goes with every request. The phone would else keep the answers, readable, in a folder that no sign-out and no wipe
 * empties. A browser keeps none of another server's unless that allows it, and would have to ask for this header first.
 */
export const unstored: Readonly<Record<string, string>> = { 'Cache-Control': 'no-store' };
