import { type ReactNode, useEffect } from 'react';
import { InteractionManager } from 'react-native';

// A page that stands still may get no idle time, for which lists would wait with the rows out of sight.
InteractionManager.setDeadline(16);

type Props = { children: ReactNode };

function usePageStyle(property: string, value: string): void {
  useEffect(() => document.documentElement.style.setProperty(property, value), [property, value]);
}

/** The app has no dark look, so the browser is not to darken its fields. */
export function WebOnlyColorSchemeUpdater({ children }: Props): ReactNode {
  usePageStyle('color-scheme', 'only light');
  return children;
}

export function WebOnlyPrettyScrollbar({ children }: Props): ReactNode {
  usePageStyle('scrollbar-color', '#d1d5db transparent');
  usePageStyle('scrollbar-width', 'thin');
  return children;
}
