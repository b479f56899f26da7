import { useState } from 'react';

/**
 * Keeps the typed text in a text input until the new value arrives from its owner. Inside an overlay that takes
 * a moment; a phone would meanwhile restore the old text, and the keyboard would lose the word being composed.
 */
export function useTypedText(value: string | undefined, onChange?: (text: string) => void) {
  const [typed, setTyped] = useState<string>();
  return {
    value: typed ?? value,
    onChangeText: (text: string) => {
      setTyped(text);
      onChange?.(text);
      // By now React has rendered the owner and the overlay, so text that the owner rejected disappears.
      queueMicrotask(() => setTyped(undefined));
    },
  };
}
