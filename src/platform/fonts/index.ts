/** The type of all texts: that of the phone's settings, by the name that `config/android.ts` gives it. */
export const systemFont: { fontFamily?: string } = { fontFamily: 'system' };
