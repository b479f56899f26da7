/** Shown in place of an unknown figure. */
export const NO_FIGURE = '—';
