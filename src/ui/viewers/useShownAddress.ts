import { useEffect, useState } from 'react';
import { shownAddress } from '@/platform/fileSystem';

/** Returns the address for an image view: null when there is no picture, undefined while it is looked up. */
export function useShownAddress(uri: string): string | null | undefined {
  const [shown, setShown] = useState<{ uri: string; address: string | null }>();

  useEffect(() => {
    let current = true;
    const show = (address: string | null) => current && setShown({ uri, address });
    shownAddress(uri).then(show, () => show(null));
    return () => {
      current = false;
    };
  }, [uri]);

  return shown?.uri === uri ? shown.address : undefined;
}
