import { useEffect, useReducer } from 'react';
import type { LayoutChangeEvent, NativeScrollEvent, NativeSyntheticEvent } from 'react-native';

/** Minimum time in seconds for which the text is shown. */
const SECONDS = 3;
/** Distance from the end that counts as the end. */
const END_MARGIN = 20;
/** A text that is higher than its area by no more than this needs no scrolling. */
const FIT_MARGIN = 8;

interface Gate {
  countdown: number;
  reachedEnd: boolean;
  contentHeight: number;
  viewHeight: number;
  mayAgree: boolean;
}

export const closedGate: Gate = {
  countdown: SECONDS,
  reachedEnd: false,
  contentHeight: 0,
  viewHeight: 0,
  mayAgree: false,
};

type Change =
  | 'second'
  | { contentHeight: number }
  | { viewHeight: number }
  | { scrolledTo: number; viewHeight: number; contentHeight: number };

/** Once open, the gate stays open. */
export function changeGate(before: Gate, change: Change): Gate {
  const gate = { ...before };
  if (change === 'second') gate.countdown = Math.max(0, gate.countdown - 1);
  else if ('scrolledTo' in change) {
    gate.reachedEnd ||= change.scrolledTo + change.viewHeight >= change.contentHeight - END_MARGIN;
  } else Object.assign(gate, change);

  const needsScrolling =
    gate.contentHeight > 0 && gate.viewHeight > 0 && gate.contentHeight - gate.viewHeight > FIT_MARGIN;
  gate.mayAgree ||= gate.countdown === 0 && (gate.reachedEnd || !needsScrolling);
  return gate;
}

/**
 * Lets the user accept an agreement only after its text was shown for some seconds and scrolled to the end.
 * `reader` holds the props of the text's scroll view.
 */
export function useAgreementGate() {
  const [gate, change] = useReducer(changeGate, closedGate);
  const isCounting = gate.countdown > 0;

  useEffect(() => {
    if (!isCounting) return;
    const timer = setInterval(() => change('second'), 1000);
    return () => clearInterval(timer);
  }, [isCounting]);

  const markScrolled = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) =>
    change({
      scrolledTo: nativeEvent.contentOffset.y,
      viewHeight: nativeEvent.layoutMeasurement.height,
      contentHeight: nativeEvent.contentSize.height,
    });

  return {
    mayAgree: gate.mayAgree,
    agreeLabel: gate.mayAgree ? '同意并继续' : `请阅读至底部 (${gate.countdown}s)`,
    reader: {
      onScroll: markScrolled,
      onScrollEndDrag: markScrolled,
      onMomentumScrollEnd: markScrolled,
      scrollEventThrottle: 100,
      onContentSizeChange: (_width: number, height: number) => change({ contentHeight: height }),
      onLayout: ({ nativeEvent }: LayoutChangeEvent) => change({ viewHeight: nativeEvent.layout.height }),
    },
  };
}
