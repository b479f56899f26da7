/** False is left out, as by `isOn && 'text'`; the empty text is an empty line. */
export type Line = string | false;

/** Each with its line break. */
export const textOfLines = (lines: readonly Line[]): string =>
  lines
    .filter((line) => line !== false)
    .map((line) => `${line}\n`)
    .join('');

/** A line with a value; none without. */
export const labelled = (label: string, value: string, unit = ''): Line =>
  value !== '' && label + value + unit;

/** Each once, where it first stands; the empty one never. */
export const distinct = (names: readonly string[]): string[] => [...new Set(names)].filter(Boolean);
