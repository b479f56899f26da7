/** It is large: it runs when the first workbook is read or written, not at the start of the app. */
export const loadLibrary = () => import('@e965/xlsx');

export type Library = Awaited<ReturnType<typeof loadLibrary>>;
