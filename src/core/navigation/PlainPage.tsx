import type { ReactNode } from 'react';

import { Screen } from '@/ui/frame/Screen';
import { ScreenHeader } from '@/ui/frame/ScreenHeader';

import { useNetBack } from './safeRouter';

/** A screen with nothing but its title and a way back, and what it is given. */
export function plainPage(title: string, children?: ReactNode) {
  return function PlainPage() {
    const back = useNetBack('/');
    return (
      <Screen>
        <ScreenHeader title={title} onBack={back} />
        {children}
      </Screen>
    );
  };
}
