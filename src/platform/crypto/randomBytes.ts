import { getRandomValues } from 'expo-crypto';

/**
 * Doesn't use `getRandomBytes`: in a development build that may fall back to `Math.random`, and a key made
 * there stays.
 */
export const randomBytes = (count: number): Uint8Array => getRandomValues(new Uint8Array(count));
