import type { ReactNode } from 'react';

/** Components that style the web page around the app. On a phone, they only render their children. */
type Props = { children: ReactNode };

export const WebOnlyColorSchemeUpdater = ({ children }: Props): ReactNode => children;

export const WebOnlyPrettyScrollbar = ({ children }: Props): ReactNode => children;
