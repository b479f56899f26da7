import { todayKey } from '@/core/lib/dateKeys';
import { useOnFocus } from '@/core/navigation/focus';
import { onAppState } from '@/platform/appState';

import { onReplayed } from './autoCustomerSync';

/** The app stays open overnight, and "今天" with it. */
function onNewDay(work: () => unknown): () => void {
  let day = todayKey();
  return onAppState((state) => {
    if (state !== 'active' || day === todayKey()) return;
    day = todayKey();
    work();
  });
}

/** Reads anew while the screen is in view, when what it shows may be old; `read` answers when it has. */
export function useOnReplayed(read: () => Promise<unknown> | false | null): void {
  useOnFocus(() => {
    const endings = [onReplayed(() => read()), onNewDay(() => void read())];
    return () => endings.forEach((end) => end());
  });
}
