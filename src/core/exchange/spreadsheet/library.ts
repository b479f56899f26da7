/** Loads the library on first use, when a workbook is read or written: it is large. */
export const loadLibrary = () => import('@e965/xlsx');

export type Library = Awaited<ReturnType<typeof loadLibrary>>;
