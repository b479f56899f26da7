/** The type of all texts. The phone's own has Chinese. */
export const systemFont: { fontFamily?: string } = {};
