import { useRef } from 'react';
import type { TextInput } from 'react-native';

/** Time for a menu to close, or for the field to be drawn. */
const FOCUS_DELAY_MS = 100;

export function useLateFocus() {
  const field = useRef<TextInput>(null);
  const focusSoon = () => void setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS);
  return [field, focusSoon] as const;
}
