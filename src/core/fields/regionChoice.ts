import { guessSubRegion, guessTopRegion } from './regions';

/** What stands chosen in the region picker. */
export type RegionChoice =
  | { kind: 'none' }
  /** No region, or any. */
  | { kind: 'clear' }
  | { kind: 'typed' }
  | { kind: 'region'; top: string; sub: string };

export function choiceFrom(value: string): RegionChoice {
  if (!value.trim()) return { kind: 'none' };
  const top = guessTopRegion(value);
  return top ? { kind: 'region', top, sub: guessSubRegion(value) } : { kind: 'typed' };
}

/** The region text that confirming gives: null for none, when there is nothing to hand on. */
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
