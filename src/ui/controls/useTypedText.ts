import { useState } from 'react';

/**
 * For text boxes. What a sheet holds is drawn a moment after its owner: until then the box keeps what was typed. A phone would
 * else set it back to the text before, and the keyboard would lose the word that it is composing.
 */
export function useTypedText(value: string | undefined, onChange?: (text: string) => void) {
  const [typed, setTyped] = useState<string>();
  return {
    value: typed ?? value,
    onChangeText: (text: string) => {
      setTyped(text);
      onChange?.(text);
      // By then React has drawn the owner and the sheet. What the owner refuses leaves the box now.
      queueMicrotask(() => setTyped(undefined));
    },
  };
}
