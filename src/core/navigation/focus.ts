import { type EffectCallback, useEffect, useEffectEvent, useRef } from 'react';

import { onNetworkBack } from '@/core/backend/reachability';
import { todayKey } from '@/core/lib/dateKeys';
import { currentAppState, onAppState } from '@/platform/appState';
import { onBackButton } from '@/platform/backButton';
import { useScreenFocus } from '@/ui/basics/useScreenFocus';

/**
 * Runs the effect each time the screen gains focus, also the first time. A function that it returns runs when
 * the screen loses focus.
 */
export function useOnFocus(effect: EffectCallback): void {
  const isFocused = useScreenFocus();
  const run = useEffectEvent(effect);
  useEffect(() => (isFocused ? run() : undefined), [isFocused]);
}

/** While the screen has focus, runs `work` when the phone is online again or the backend answers again. */
export function useOnNetworkBack(work: () => unknown): void {
  const isFocused = useScreenFocus();
  const run = useEffectEvent(work);
  useEffect(() => (isFocused ? onNetworkBack(() => void run()) : undefined), [isFocused]);
}

/** Maximum delay until an open screen notices midnight. */
const LOOK_EVERY_MS = 60_000;

/** While the screen has focus, runs `work` once a new day has begun: "今天" may be left from yesterday. */
export function useOnNewDay(work: () => unknown): void {
  const isFocused = useScreenFocus();
  const run = useEffectEvent(work);
  const day = useRef('');
  useEffect(() => {
    if (!isFocused) return;
    const look = () => {
      // In the background, waits until the user returns, who then sees fresh data.
      if (currentAppState() !== 'active' || day.current === todayKey()) return;
      day.current = todayKey();
      void run();
    };
    day.current ||= todayKey();
    look();
    const ticking = setInterval(look, LOOK_EVERY_MS);
    const forget = onAppState(look);
    return () => {
      clearInterval(ticking);
      forget();
    };
  }, [isFocused]);
}

/** While the screen has focus, handles the back button instead of leaving. Sheets and dialogs come first. */
export function useBackButton(onBack: () => unknown, isActive = true): void {
  const isFocused = useScreenFocus();
  const press = useEffectEvent(onBack);
  useEffect(() => {
    if (!isFocused || !isActive) return;
    return onBackButton(() => {
      press();
      return true;
    });
  }, [isFocused, isActive]);
}
