import { useState } from 'react';

import type { ButtonProps } from '@/ui';

/** Returns the props of a button whose label changes while its work is running. `work` must not throw. */
export function useSending(label: string, busyLabel: string, work: () => Promise<unknown>): ButtonProps {
  const [isBusy, setBusy] = useState(false);
  const onPress = () => {
    setBusy(true);
    void work().then(() => setBusy(false));
  };
  return { label: isBusy ? busyLabel : label, disabled: isBusy, onPress };
}
