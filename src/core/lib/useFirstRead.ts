import { useEffect, useEffectEvent, useState } from 'react';

/** What `read` answers when the screen opens; `meanwhile` until then, and when it fails. */
export function useFirstRead<Value, Meanwhile = Value>(
  read: () => Promise<Value>,
  meanwhile: Meanwhile,
): Value | Meanwhile {
  const [value, setValue] = useState<Value | Meanwhile>(meanwhile);
  const readNow = useEffectEvent(read);
  useEffect(() => void readNow().then(setValue, () => undefined), []);
  return value;
}
