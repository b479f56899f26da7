/** Appends a variable on a line of its own. */
export const withVariable = (text: string, variable: string): string =>
  `${text}${text === '' || text.endsWith('\n') ? '' : '\n'}${variable}\n`;

/**
 * Splits a text into plain runs and variables. Any word after "@" is marked, even if there is no such variable.
 */
export const markedRuns = (text: string): { text: string; isVariable: boolean }[] =>
  text.split(/(@[^\s@]+)/).map((run, index) => ({ text: run, isVariable: index % 2 === 1 }));
