import { type EffectCallback, useEffect, useEffectEvent, useRef } from 'react';

import { onNetworkBack } from '@/core/backend/reachability';
import { todayKey } from '@/core/lib/dateKeys';
import { currentAppState, onAppState } from '@/platform/appState';
import { onBackButton } from '@/platform/backButton';
import { useScreenFocus } from '@/ui/basics/useScreenFocus';

/** Runs each time the screen comes into view, the first time too; what it returns runs when the screen is left. */
export function useOnFocus(effect: EffectCallback): void {
  const isFocused = useScreenFocus();
  const run = useEffectEvent(effect);
  useEffect(() => (isFocused ? run() : undefined), [isFocused]);
}

/** Runs while the screen is in view, when the signal has come back or the backend answers again after a silence. */
export function useOnNetworkBack(work: () => unknown): void {
  const isFocused = useScreenFocus();
  const run = useEffectEvent(work);
  useEffect(() => (isFocused ? onNetworkBack(() => void run()) : undefined), [isFocused]);
}

/** How late midnight is noticed by a user who is at work. */
const LOOK_EVERY_MS = 60_000;

/** Runs while the screen is in view, once another day has begun: the app stays open overnight, and "今天" with it. */
export function useOnNewDay(work: () => unknown): void {
  const isFocused = useScreenFocus();
  const run = useEffectEvent(work);
  const day = useRef('');
  useEffect(() => {
    if (!isFocused) return;
    const look = () => {
      // In the background it waits for the way back: what is shown then is to be new.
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

/** While the screen is in view, the back button does this instead of leaving it. Sheets and dialogs hear it first. */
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
