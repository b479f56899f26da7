import { useEffect, useState } from 'react';

import { AMAP } from '@/config';
import { getApiKeys } from '@/features/lookup';

/** Returns the key for map pages: the one from the settings, or else the build's. Null until loaded. */
export function useWebKey(): string | null {
  const [key, setKey] = useState<string | null>(null);
  useEffect(() => {
    void getApiKeys().then(({ amapWebKey }) => setKey(amapWebKey || AMAP.webKey));
  }, []);
  return key;
}
