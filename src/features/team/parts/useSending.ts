import { useState } from 'react';

import type { ButtonProps } from '@/ui';

/** A button that says in words that its work, which never fails, is under way. */
export function useSending(label: string, busyLabel: string, work: () => Promise<unknown>): ButtonProps {
  const [isBusy, setBusy] = useState(false);
  const onPress = () => {
    setBusy(true);
    void work().then(() => setBusy(false));
  };
  return { label: isBusy ? busyLabel : label, disabled: isBusy, onPress };
}
