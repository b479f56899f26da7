/** At the end, on a line of its own. */
export const withVariable = (text: string, variable: string): string =>
  `${text}${text === '' || text.endsWith('\n') ? '' : '\n'}${variable}\n`;

/** By their look alone: a word after "@" is marked although it may name no variable. */
export const markedRuns = (text: string): { text: string; isVariable: boolean }[] =>
  text.split(/(@[^\s@]+)/).map((run, index) => ({ text: run, isVariable: index % 2 === 1 }));
