import type { ReactNode } from 'react';
import { Animated, StyleSheet, useWindowDimensions, View } from 'react-native';

import { dismissKeyboard } from '@/platform/keyboard';

import { Text } from '../basics/Text';
import { colors, radius, shadow, space } from '../basics/theme';
import { useBottomInset } from '../basics/useBottomInset';
import { type ButtonProps, IconButton } from '../controls/Button';
import { ButtonRow, ScrollingBody } from './CardDialog';
import { Backdrop } from './CardFrame';
import { Overlay } from './Overlay';
import { useOverlayAnimation } from './OverlayHost';

type BottomSheetProps = {
  title?: string;
  /** Colour of the record shown: a coloured bar replaces the grip, and the title may take two lines. */
  stripe?: string;
  /** Content between the title and the cross. */
  right?: ReactNode;
  onClose: () => void;
  /** Buttons side by side, the main one last, or other content that stays visible below the scrolling part. */
  footer?: ButtonProps[] | ReactNode;
  /** Fraction of the window's height. */
  maxHeight?: number;
  /** What a tap above the sheet does. */
  backdrop?: 'close' | 'keyboard' | 'none';
  /** Only its cross and its buttons close it: neither the backdrop nor the back key. */
  locked?: boolean;
  /** Set when the content scrolls by itself, like a list. */
  ownScroll?: boolean;
  children: ReactNode;
};

const RISE = 320;

/** A sheet at the lower edge: it is open for as long as it is mounted. */
export function BottomSheet({ onClose, locked, ...props }: BottomSheetProps) {
  return (
    <Overlay onBack={locked ? () => undefined : onClose}>
      <Sheet onClose={onClose} backdrop={locked ? 'none' : undefined} {...props} />
    </Overlay>
  );
}

function Sheet({
  title,
  stripe,
  right,
  onClose,
  footer,
  maxHeight = 0.85,
  backdrop = 'close',
  ownScroll,
  children,
}: BottomSheetProps) {
  const { opacity } = useOverlayAnimation();
  const { height } = useWindowDimensions();
  const bottom = useBottomInset();
  const translateY = opacity.interpolate({ inputRange: [0, 1], outputRange: [RISE, 0] });
  const outside = { close: onClose, keyboard: dismissKeyboard, none: undefined }[backdrop];
  return (
    <View style={styles.screen}>
      <Backdrop onPress={outside} />
      <Animated.View
        role="dialog"
        aria-modal
        aria-label={title}
        style={[
          styles.sheet,
          { maxHeight: height * maxHeight, paddingBottom: bottom },
          { transform: [{ translateY }] },
        ]}
      >
        <View style={[styles.grip, !!stripe && [styles.stripe, { backgroundColor: stripe }]]} />
        <View style={styles.header}>
          <Text variant="title" numberOfLines={stripe ? 2 : 1} style={styles.title} role="heading">
            {title}
          </Text>
          {right}
          <IconButton icon="xmark" label="关闭" onPress={onClose} />
        </View>
        {ownScroll ? (
          <View style={styles.shrink}>{children}</View>
        ) : (
          <ScrollingBody>{children}</ScrollingBody>
        )}
        {Array.isArray(footer) ? <ButtonRow buttons={footer} /> : footer}
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, justifyContent: 'flex-end' },
  sheet: {
    flexShrink: 1,
    backgroundColor: colors.surface,
    borderTopLeftRadius: radius.sheet,
    borderTopRightRadius: radius.sheet,
    ...shadow.sheet,
  },
  grip: {
    alignSelf: 'center',
    width: 36,
    height: 4,
    marginTop: space.s,
    borderRadius: radius.pill,
    backgroundColor: colors.border,
  },
  stripe: { alignSelf: 'stretch', width: 'auto', marginHorizontal: space.l, marginVertical: space.s },
  header: { flexDirection: 'row', alignItems: 'center', paddingLeft: space.l, paddingRight: space.xs },
  title: { flex: 1 },
  shrink: { flexShrink: 1 },
});
