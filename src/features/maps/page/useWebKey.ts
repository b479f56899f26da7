import { useEffect, useState } from 'react';

import { AMAP } from '@/config';
import { getApiKeys } from '@/features/lookup';

/** The key for map pages: that of the key settings, else the build's. Null until it is read. */
export function useWebKey(): string | null {
  const [key, setKey] = useState<string | null>(null);
  useEffect(() => {
    void getApiKeys().then(({ amapWebKey }) => setKey(amapWebKey || AMAP.webKey));
  }, []);
  return key;
}
