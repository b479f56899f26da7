import { type ReactNode, useEffect } from 'react';
import { InteractionManager } from 'react-native';

// Lists render the rows out of sight in idle time, and a page on which nothing happens may get none.
InteractionManager.setDeadline(16);

type Props = { children: ReactNode };

function usePageStyle(property: string, value: string): void {
  useEffect(() => document.documentElement.style.setProperty(property, value), [property, value]);
}

/** The app has no dark mode, so the browser must not darken its text fields. */
export function WebOnlyColorSchemeUpdater({ children }: Props): ReactNode {
  usePageStyle('color-scheme', 'only light');
  return children;
}

export function WebOnlyPrettyScrollbar({ children }: Props): ReactNode {
  usePageStyle('scrollbar-color', '#d1d5db transparent');
  usePageStyle('scrollbar-width', 'thin');
  return children;
}
