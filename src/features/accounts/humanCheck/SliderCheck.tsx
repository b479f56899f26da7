import { useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';

import { dragProps, noScrolling } from '@/ui/basics/dragProps';
import { Icon } from '@/ui/basics/Icon';
import { Text } from '@/ui/basics/Text';
import { colors, hues, MIN_TOUCH_SIZE, radius, textStyles } from '@/ui/basics/theme';

import { Drag, type CaptchaAnswer } from './drag';

const HEIGHT = 48;
const INSET = (HEIGHT - MIN_TOUCH_SIZE) / 2;
/** Distance from the end at which the handle counts as having reached it. */
const END_SLACK = 2;
/** Keeps the line when the hint disappears, so that the content below doesn't move. */
const KEPT_LINE = ' ';

const GAP = 6;
/** Includes the line below the slider. */
export const SLIDER_HEIGHT = HEIGHT + GAP + textStyles.small.lineHeight;

interface SliderCheckProps {
  isPassed: boolean;
  isDisabled: boolean;
  onDrag: (isDragged: boolean) => void;
  onPass: (answer: CaptchaAnswer) => void;
}

/** Shows a handle to be dragged to the right end. */
export function SliderCheck({ isPassed, isDisabled, onDrag, onPass }: SliderCheckProps) {
  const { width: windowWidth } = useWindowDimensions();
  const [measured, setMeasured] = useState(0);
  const [drag] = useState(() => new Drag());
  const [offset, setOffset] = useState(0);
  const width = measured || Math.max(200, windowWidth - 96);
  const travel = Math.max(0, width - HEIGHT);
  const place = isPassed ? travel : offset;
  const isOpen = !isPassed && !isDisabled;

  const completeSlide = () => {
    const { durationMs, track } = drag.end()!;
    onPass({ distance: width, durationMs, trackWidth: width, track });
  };

  const handle = dragProps({
    onStart({ x: page }) {
      onDrag(true);
      drag.start(offset, page);
    },
    onMove({ x: page }) {
      const moved = drag.move(page, travel);
      if (moved === null) return;
      setOffset(moved);
      if (moved >= travel - END_SLACK) completeSlide();
    },
    onEnd: () => {
      onDrag(false);
      if (drag.end()) setOffset(0);
    },
  });

  return (
    <View style={[styles.check, isDisabled && styles.disabled]}>
      <View
        style={[styles.box, isPassed && styles.boxPassed]}
        onLayout={({ nativeEvent }) => setMeasured(nativeEvent.layout.width)}
      >
        <View style={[styles.fill, { width: place + HEIGHT }, isPassed && styles.fillPassed]} />
        <Text
          variant="small"
          color={isPassed ? hues.success.strong : colors.textMuted}
          numberOfLines={1}
          style={!isPassed && styles.textBesideHandle}
        >
          {isPassed ? '✓ 验证通过' : '请按住滑块拖动到最右侧验证'}
        </Text>
        <View
          {...(isOpen && handle)}
          testID={isOpen ? 'slider-handle' : undefined}
          style={[styles.handle, noScrolling, { left: INSET + place }, isPassed && styles.handlePassed]}
        >
          <Icon name={isPassed ? 'check' : 'arrow-right'} color={colors.onStrong} />
        </View>
      </View>
      <Text variant="small" color={colors.textMuted}>
        {isPassed ? KEPT_LINE : '拖动滑块完成安全验证'}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  check: { gap: GAP },
  disabled: { opacity: 0.5 },
  box: {
    height: HEIGHT,
    justifyContent: 'center',
    alignItems: 'center',
    borderRadius: radius.field,
    backgroundColor: colors.page,
    overflow: 'hidden',
    userSelect: 'none',
  },
  boxPassed: { backgroundColor: hues.success.tint },
  fill: { position: 'absolute', left: 0, top: 0, bottom: 0, backgroundColor: hues.primary.tint },
  fillPassed: { backgroundColor: hues.success.tint },
  textBesideHandle: { paddingLeft: HEIGHT },
  handle: {
    position: 'absolute',
    top: INSET,
    width: MIN_TOUCH_SIZE,
    height: MIN_TOUCH_SIZE,
    borderRadius: radius.field - INSET,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: hues.primary.strong,
  },
  handlePassed: { backgroundColor: hues.success.strong },
});
