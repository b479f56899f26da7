import type { ReactNode } from 'react';
import { Animated, StyleSheet, useWindowDimensions } from 'react-native';

import { Overlay } from '../overlay/Overlay';
import { useOverlayAnimation } from '../overlay/OverlayHost';

type PageSheetProps = {
  /** Read out when it opens. */
  label: string;
  onClose: () => void;
  /** A `Screen` with its own header. */
  children: ReactNode;
};

/** A whole page that slides up over its screen: it is open for as long as it is mounted. */
export function PageSheet({ onClose, ...props }: PageSheetProps) {
  return (
    <Overlay onBack={onClose}>
      <Page {...props} />
    </Overlay>
  );
}

function Page({ label, children }: Omit<PageSheetProps, 'onClose'>) {
  const { opacity } = useOverlayAnimation();
  const { height } = useWindowDimensions();
  const translateY = opacity.interpolate({ inputRange: [0, 1], outputRange: [height, 0] });
  return (
    <Animated.View
      role="dialog"
      aria-modal
      aria-label={label}
      style={[styles.page, { transform: [{ translateY }] }]}
    >
      {children}
    </Animated.View>
  );
}

const styles = StyleSheet.create({ page: { flex: 1 } });
