import type { ReactNode } from 'react';

/** The look of the page around the app. A phone has no page: it draws the children as they are. */
type Props = { children: ReactNode };

export const WebOnlyColorSchemeUpdater = ({ children }: Props): ReactNode => children;

export const WebOnlyPrettyScrollbar = ({ children }: Props): ReactNode => children;
