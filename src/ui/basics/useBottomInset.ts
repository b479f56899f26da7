import { useEffect, useState } from 'react';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { onKeyboard } from '@/platform/keyboard';

/** The system's strip at the lower edge; nothing while the keyboard covers it. */
export function useBottomInset(): number {
  const [covered, setCovered] = useState(false);
  const { bottom } = useSafeAreaInsets();
  useEffect(() => onKeyboard(({ visible }) => setCovered(visible)), []);
  return covered ? 0 : bottom;
}
