import { useRef, useState, type ReactNode } from 'react';
import {
  ActivityIndicator,
  StyleSheet,
  View,
  type GestureResponderEvent,
  type RefreshControlProps,
} from 'react-native';

/** How far a list has to be pulled down to be loaded anew. */
const PULL = 80;

type DragEvent = Pick<GestureResponderEvent, 'nativeEvent'>;

const heightOf = ({ nativeEvent: { touches, pageY } }: DragEvent): number => touches?.[0]?.pageY ?? pageY;

/** Pull-to-refresh by touch or mouse, as on the phone. The scroll view passes itself as the child. */
export function RefreshControl({
  refreshing,
  onRefresh,
  enabled = true,
  colors,
  style,
  children,
}: RefreshControlProps & { children?: ReactNode }) {
  const frame = useRef<View>(null);
  const from = useRef<number | null>(null);
  const [pulled, setPulled] = useState(0);

  const begin = (event: DragEvent) => {
    const scroller = (frame.current as unknown as HTMLElement).lastElementChild;
    from.current = enabled && !refreshing && !scroller?.scrollTop ? heightOf(event) : null;
  };
  const drag = (event: DragEvent) => {
    if (from.current !== null) setPulled(Math.min(PULL, Math.max(0, heightOf(event) - from.current)));
  };
  const end = () => {
    if (from.current !== null && pulled >= PULL) onRefresh?.();
    from.current = null;
    setPulled(0);
  };
  const mouse = { onMouseDown: begin, onMouseMove: drag, onMouseUp: end, onMouseLeave: end };

  return (
    <View
      ref={frame}
      style={[styles.frame, style]}
      onTouchStart={begin}
      onTouchMove={drag}
      onTouchEnd={end}
      {...mouse}
    >
      {(refreshing || pulled > 0) && (
        <View style={[styles.spinner, { height: refreshing ? PULL / 2 : pulled / 2 }]} aria-busy={refreshing}>
          <ActivityIndicator color={colors?.[0]} />
        </View>
      )}
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  // Keeps a browser from reloading the whole page when it is pulled down, and a mouse from selecting text.
  frame: { flexGrow: 1, flexShrink: 1, overscrollBehavior: 'contain', userSelect: 'none' } as object,
  spinner: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
});
