import { createContext, use, useEffect, useState, useSyncExternalStore } from 'react';
import { Animated, StyleSheet } from 'react-native';
import { onBackButton } from '@/platform/backButton';
import { KeyboardLift } from '@/platform/keyboard';
import { nativeMotion } from '@/platform/motion';
import { ownTouchesOnly } from '@/platform/touches';
import { isOpen, overlayLayers, type OverlayEntry, type OverlayLayer } from './OverlayLayer';

type OverlayAnimation = { opacity: Animated.Value; scale: Animated.Value };

const SMALL = 0.9;

const AnimationContext = createContext<OverlayAnimation | null>(null);

/** Returns the animated opacity and scale of the surrounding overlay. */
export function useOverlayAnimation(): OverlayAnimation {
  const animation = use(AnimationContext);
  if (!animation) throw new Error('Sheets and cards are drawn inside an Overlay');
  return animation;
}

/** Draws the sheets and dialogs of all screens. Mount it in the root layout, after the navigator. */
export function OverlayHost() {
  return <LayerView name="sheet" />;
}

export function LayerView({ name }: { name: keyof typeof overlayLayers }) {
  const layer = overlayLayers[name];
  const entries = useSyncExternalStore(layer.subscribe, layer.entries, layer.entries);
  const open = entries.some(isOpen);

  useEffect(() => (open ? onBackButton(layer.back, name) : undefined), [open, layer, name]);

  return entries.map((entry) => <EntryView key={entry.id} entry={entry} layer={layer} />);
}

function EntryView({ entry, layer }: { entry: OverlayEntry; layer: OverlayLayer }) {
  const { id, motion, leaving, hidden, content } = entry;
  const [animation] = useState(() => ({ opacity: new Animated.Value(0), scale: new Animated.Value(SMALL) }));

  useEffect(() => {
    const { opacity, scale } = animation;
    const fade = (value: Animated.Value, toValue: number, duration: number) =>
      Animated.timing(value, { toValue, duration, useNativeDriver: nativeMotion }).start();
    if (leaving) {
      fade(opacity, 0, motion.close);
      fade(scale, SMALL, motion.close);
      const gone = setTimeout(() => layer.remove(id), motion.close);
      return () => clearTimeout(gone);
    }
    fade(opacity, 1, motion.open);
    if (motion.spring)
      Animated.spring(scale, { toValue: 1, ...motion.spring, useNativeDriver: nativeMotion }).start();
    else fade(scale, 1, motion.open);
  }, [animation, leaving, motion, layer, id]);

  return (
    <Animated.View
      ref={ownTouchesOnly}
      style={[StyleSheet.absoluteFill, hidden && styles.hidden]}
      pointerEvents={leaving ? 'none' : 'box-none'}
      aria-hidden={leaving}
    >
      <KeyboardLift>
        <AnimationContext value={animation}>{content}</AnimationContext>
      </KeyboardLift>
    </Animated.View>
  );
}

const styles = StyleSheet.create({ hidden: { display: 'none' } });
