import type { GestureResponderEvent, ViewProps } from 'react-native';

/** Where on the page the finger is. */
type PagePoint = { x: number; y: number };

type DragHandlers = {
  onStart(page: PagePoint): void;
  onMove(page: PagePoint): void;
  /** Called at the end of the drag. `isReleased` is false when the system has taken the gesture away. */
  onEnd(isReleased: boolean): void;
};

const pageOf = ({ nativeEvent }: GestureResponderEvent): PagePoint => ({
  x: nativeEvent.pageX,
  y: nativeEvent.pageY,
});

/** Returns the props that make a view draggable without scrolling the views around it. */
export const dragProps = ({ onStart, onMove, onEnd }: DragHandlers): ViewProps => ({
  onStartShouldSetResponder: () => true,
  onResponderTerminationRequest: () => false,
  onResponderGrant: (event) => {
    onStart(pageOf(event));
    // Keeps the platform's own scrolling from starting.
    return true;
  },
  onResponderMove: (event) => onMove(pageOf(event)),
  onResponderRelease: () => onEnd(true),
  onResponderTerminate: () => onEnd(false),
});

/** Style that prevents scrolling during a drag in a touch-screen browser. */
export const noScrolling = { touchAction: 'none' } as object;
