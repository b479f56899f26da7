import { useEffect, useEffectEvent, useState } from 'react';

/** Calls `read` when the screen opens and returns its result; `meanwhile` until then, and if it fails. */
export function useFirstRead<Value, Meanwhile = Value>(
  read: () => Promise<Value>,
  meanwhile: Meanwhile,
): Value | Meanwhile {
  const [value, setValue] = useState<Value | Meanwhile>(meanwhile);
  const readNow = useEffectEvent(read);
  useEffect(() => void readNow().then(setValue, () => undefined), []);
  return value;
}
