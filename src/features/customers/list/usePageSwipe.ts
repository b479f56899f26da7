import { useState } from 'react';
import { PanResponder, type PanResponderGestureState, type ViewProps } from 'react-native';

/** A swipe turns the page if it goes sideways by at least this distance, and clearly more than up or down. */
const TRAVEL = 30;
const CLEARLY_SIDEWAYS = 1.5;

/**
 * Turns pages by swiping. Taps and scrolling go through to the list and are reported to `noteTouch`. Both
 * functions are taken from the first render only.
 */
export function usePageSwipe(turn: (by: 1 | -1) => void, noteTouch: () => false): ViewProps {
  const [responder] = useState(() => {
    // When the gesture is claimed, `dx` starts again at 0.
    let before = 0;
    const claims = (_event: unknown, { dx, dy }: PanResponderGestureState) => {
      before = dx;
      return Math.abs(dx) > TRAVEL && Math.abs(dx) > Math.abs(dy) * CLEARLY_SIDEWAYS;
    };
    return PanResponder.create({
      onStartShouldSetPanResponderCapture: noteTouch,
      onMoveShouldSetPanResponder: claims,
      onMoveShouldSetPanResponderCapture: claims,
      onPanResponderRelease: (_event, { dx }) => {
        const travel = before + dx;
        if (Math.abs(travel) > TRAVEL) turn(travel < 0 ? 1 : -1);
      },
    });
  });
  return responder.panHandlers;
}
