import { Screen } from '@/ui/Screen';
import { ScreenHeader } from '@/ui/ScreenHeader';

import { useNetBack } from './safeRouter';

/** A screen with nothing but its title and a way back. */
export function plainPage(title: string) {
  return function PlainPage() {
    const back = useNetBack('/');
    return (
      <Screen>
        <ScreenHeader title={title} onBack={back} />
      </Screen>
    );
  };
}
