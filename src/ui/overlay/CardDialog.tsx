import type { ReactNode } from 'react';
import {
  ScrollView,
  type StyleProp,
  StyleSheet,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native';

import { Text } from '../basics/Text';
import { MIN_TOUCH_SIZE, space } from '../basics/theme';
import { Button, type ButtonProps, IconButton } from '../controls/Button';
import { CardFrame } from './CardFrame';
import { Overlay } from './Overlay';

type CardDialogProps = {
  title?: string;
  /** Only the dialog's own buttons close it. */
  locked?: boolean;
  onClose: () => void;
  /** Replace `onClose` for the back button and for a tap outside the card. */
  onBack?: () => void;
  onOutside?: () => void;
  /** Buttons side by side, the main one last. */
  buttons?: ButtonProps[];
  /** 400 unless given. */
  maxWidth?: number;
  /** Fits the content unless given. */
  height?: number;
  /** Set when the content scrolls by itself, like one or more lists. */
  ownScroll?: boolean;
  children: ReactNode;
};

const MAX_HEIGHT = 0.8;

/** A centred card for anything but messages: it is open for as long as it is mounted. */
export function CardDialog({
  title,
  locked,
  onClose,
  onBack,
  onOutside,
  buttons,
  maxWidth = 400,
  height,
  ownScroll,
  children,
}: CardDialogProps) {
  const { height: windowHeight } = useWindowDimensions();
  const leave = locked ? () => {} : onClose;
  return (
    <Overlay onBack={onBack ?? leave}>
      <CardFrame label={title} onOutside={onOutside ?? leave} maxWidth={maxWidth}>
        <View style={{ height, maxHeight: windowHeight * MAX_HEIGHT, flexShrink: 1 }}>
          {(title || !locked) && (
            <View style={styles.header}>
              <Text variant="title" numberOfLines={1} style={styles.title} role="heading">
                {title}
              </Text>
              {!locked && <IconButton icon="xmark" label="关闭" onPress={onClose} />}
            </View>
          )}
          {ownScroll ? (
            <View style={[styles.shrink, styles.list, height !== undefined && styles.grow]}>{children}</View>
          ) : (
            <ScrollingBody>{children}</ScrollingBody>
          )}
          {buttons && <ButtonRow buttons={buttons} />}
        </View>
      </CardFrame>
    </Overlay>
  );
}

/** Scrolling content between the title and the buttons of a dialog or sheet. */
export function ScrollingBody({ children }: { children: ReactNode }) {
  return (
    <ScrollView
      style={styles.scroller}
      contentContainerStyle={styles.body}
      keyboardShouldPersistTaps="handled"
      showsVerticalScrollIndicator={false}
    >
      {children}
    </ScrollView>
  );
}

type ButtonRowProps = { buttons: ButtonProps[]; style?: StyleProp<ViewStyle> };

/** Buttons of equal width beneath a dialog, sheet or form: the last one filled, the others outlined. */
export function ButtonRow({ buttons, style }: ButtonRowProps) {
  return (
    <View style={[styles.buttons, style]}>
      {buttons.map((button, index) => (
        <Button
          key={button.label}
          kind={index === buttons.length - 1 ? 'filled' : 'outline'}
          grow
          {...button}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: MIN_TOUCH_SIZE + space.s,
    paddingLeft: space.l,
    paddingRight: space.xs,
    paddingTop: space.xs,
  },
  title: { flex: 1 },
  shrink: { flexShrink: 1 },
  grow: { flexGrow: 1 },
  /** The margin keeps scrolled content away from the buttons. */
  scroller: { flexShrink: 1, marginBottom: space.m },
  body: { paddingHorizontal: space.l, paddingVertical: space.xs, gap: space.m },
  list: { paddingBottom: space.m },
  buttons: { flexDirection: 'row', gap: space.m, padding: space.l, paddingTop: 0 },
});
