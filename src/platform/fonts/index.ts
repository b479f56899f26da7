/** Font of all texts: the one from the phone's settings, under the name that `config/android.ts` gives it. */
export const systemFont: { fontFamily?: string } = { fontFamily: 'system' };
