/** Text shown in place of an unknown figure. */
export const UNKNOWN_FIGURE = '—';
