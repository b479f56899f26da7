import { useState } from 'react';
import { PanResponder, type PanResponderGestureState, type ViewProps } from 'react-native';

/** Sideways by this much, and clearly more than up or down: then the finger turns the page. */
const TRAVEL = 30;
const CLEARLY_SIDEWAYS = 1.5;

/**
 * Turns pages with a finger; taps and scrolling reach what lies beneath, and `noteTouch` hears of them. Both functions
 * are those of the first call.
 */
export function usePageSwipe(turn: (by: 1 | -1) => void, noteTouch: () => false): ViewProps {
  const [responder] = useState(() => {
    // From the moment the gesture is claimed, its travel is counted anew.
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
