/** `false` is left out, as from `isOn && 'text'`; an empty string is a blank line. */
export type Line = string | false;

/** Joins the lines, each with its line break. */
export const textOfLines = (lines: readonly Line[]): string =>
  lines
    .filter((line) => line !== false)
    .map((line) => `${line}\n`)
    .join('');

/** Returns a line with its label, or false when the value is empty. */
export const labelled = (label: string, value: string, unit = ''): Line =>
  value !== '' && label + value + unit;

/** Removes duplicate and empty names. */
export const distinct = (names: readonly string[]): string[] => [...new Set(names)].filter(Boolean);
