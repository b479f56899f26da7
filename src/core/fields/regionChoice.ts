import { guessSubRegion, guessTopRegion } from './regions';

/** The current selection in the region picker. */
export type RegionChoice =
  | { kind: 'none' }
  /** No region (in a form) or all regions (in a filter). */
  | { kind: 'clear' }
  | { kind: 'typed' }
  | { kind: 'region'; top: string; sub: string };

export function choiceFrom(value: string): RegionChoice {
  if (!value.trim()) return { kind: 'none' };
  const top = guessTopRegion(value);
  return top ? { kind: 'region', top, sub: guessSubRegion(value) } : { kind: 'typed' };
}

/** Returns the region text to confirm, or null when nothing was chosen or typed. */
export function chosenRegion(choice: RegionChoice, typed: string): string | null {
  switch (choice.kind) {
    case 'none':
      return null;
    case 'clear':
      return '';
    case 'typed':
      return typed.trim() || null;
    case 'region':
      return choice.top + choice.sub;
  }
}
