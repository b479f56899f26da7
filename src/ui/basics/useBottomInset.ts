import { useEffect, useState } from 'react';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { onKeyboard } from '@/platform/keyboard';

/** Returns the height of the system's navigation bar, or 0 while the keyboard covers it. */
export function useBottomInset(): number {
  const [covered, setCovered] = useState(false);
  const { bottom } = useSafeAreaInsets();
  useEffect(() => onKeyboard(({ visible }) => setCovered(visible)), []);
  return covered ? 0 : bottom;
}
