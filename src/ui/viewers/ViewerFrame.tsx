import type { ReactNode } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { dim, space } from '../basics/theme';
import { Overlay } from '../overlay/Overlay';
import { useOverlayAnimation } from '../overlay/OverlayHost';

type ViewerFrameProps = {
  onClose: () => void;
  /** Background; one of the values of `dim`. */
  background?: string;
  children: ReactNode;
};

/** Dark full-screen background for viewing pictures. The back button closes it. */
export function ViewerFrame({ onClose, ...props }: ViewerFrameProps) {
  return (
    <Overlay onBack={onClose}>
      <Background {...props} />
    </Overlay>
  );
}

function Background({ background = dim.picture, children }: Omit<ViewerFrameProps, 'onClose'>) {
  const { opacity } = useOverlayAnimation();
  return (
    <Animated.View role="dialog" aria-modal style={[styles.fill, { backgroundColor: background, opacity }]}>
      {children}
    </Animated.View>
  );
}

/** Buttons over the picture, from the left to the right edge. */
export function ViewerBar({ children }: { children: ReactNode }) {
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.bar, { top: top + space.s }]} pointerEvents="box-none">
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { ...StyleSheet.absoluteFill },
  bar: {
    position: 'absolute',
    left: space.m,
    right: space.m,
    flexDirection: 'row',
    justifyContent: 'space-between',
  },
});
