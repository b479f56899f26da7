import { useEffect, useState } from 'react';

/**
 * For text boxes. What a sheet holds is drawn a moment after its owner: until then the box keeps what was typed. A phone would
 * else set it back to the text before, and the keyboard would lose the word that it is composing.
 */
export function useTypedText(value: string | undefined, onChange?: (text: string) => void) {
  /** An object, so that the same text typed again is a new entry, which ends like any other. */
  const [typed, setTyped] = useState<{ text: string }>();
  useEffect(() => {
    if (typed) queueMicrotask(() => setTyped(undefined));
  }, [typed]);
  return {
    value: typed ? typed.text : value,
    onChangeText: (text: string) => {
      setTyped({ text });
      onChange?.(text);
    },
  };
}
