import { useEffect, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { nativeMotion } from '@/platform/motion';
import { Dot } from '@/ui/basics/badges';
import { dragProps, noScrolling } from '@/ui/basics/dragProps';
import { Icon } from '@/ui/basics/Icon';
import { Text } from '@/ui/basics/Text';
import { colors, hues, iconSize, radius, shadow, space } from '@/ui/basics/theme';

import { CreatorSelectorModal } from './CreatorSelectorModal';
import type { CreatorFilter } from '../filter';
import type { PagePeople } from '../PagePeople';
import { BUTTON_SIZE, type ButtonLook, type ButtonMotion, FloatingButton } from './FloatingButton';
import { isFiltering, selectionLabel } from './selectionLabel';
import { useFilterState } from './useFilterState';

interface FloatingFilterButtonProps {
  /** Holds the page's choice. */
  people: PagePeople;
  /** Must pass the new choice to `people` and reload what depends on it. */
  onFilterChange?: (filter: CreatorFilter) => void;
  /** Distance of a new button from the bottom and right edges. */
  bottomOffset?: number;
  rightOffset?: number;
}

/**
 * A floating button that chooses whose records a list shows. Render it last: it covers the whole page, but only
 * the button itself takes touches.
 */
export function FloatingFilterButton(props: FloatingFilterButtonProps) {
  const { filter } = useWatched(props.people);
  return filter && <PageFilterButton {...props} filter={filter} />;
}

const motionOf = (position: Animated.ValueXY): ButtonMotion => ({
  put: (place) => position.setValue(place),
  glide: (place, onArrival) =>
    Animated.spring(position, { toValue: place, friction: 7, tension: 70, useNativeDriver: false }).start(
      ({ finished }) => finished && onArrival(),
    ),
  hold() {
    let place = { x: 0, y: 0 };
    position.stopAnimation((value) => (place = value));
    return place;
  },
});

const SMALL = { scale: 0.86, opacity: 0.55 };
const FADE_MS = 220;

function PageFilterButton({
  people: page,
  filter,
  onFilterChange = page.updateFilter,
  bottomOffset = 80,
  rightOffset = 12,
}: FloatingFilterButtonProps & { filter: CreatorFilter }) {
  const [position] = useState(() => new Animated.ValueXY());
  const [button] = useState(
    () => new FloatingButton(page.pageType, { right: rightOffset, bottom: bottomOffset }, motionOf(position)),
  );
  const look = useWatched(button);
  useEffect(() => button.start(), [button]);

  const [search, setSearch] = useState('');
  const { isOpen, isSmall, isHeld } = look;
  const { choices, people, operations, isLoading } = useFilterState(page, isOpen, onFilterChange);

  const label = selectionLabel(filter, choices, people);
  const touch = dragProps({
    onStart: (page) => button.touchStart(page),
    onMove: (page) => button.touchMove(page),
    onEnd: (isReleased) => button.touchEnd(isReleased),
  });
  return (
    <View
      style={StyleSheet.absoluteFill}
      pointerEvents="box-none"
      onLayout={({ nativeEvent }) => void button.fit(nativeEvent.layout)}
    >
      {look.isPlaced && (
        <Animated.View
          {...touch}
          role="button"
          aria-label={`筛选：${label}（可拖动调整位置）`}
          accessibilityActions={[{ name: 'activate' }]}
          onAccessibilityAction={() => button.tap()}
          style={[styles.place, noScrolling, { transform: position.getTranslateTransform() }]}
        >
          {!isSmall && !isHeld && (
            <View
              style={[styles.label, look.isOnLeft ? styles.labelFromLeft : styles.labelFromRight]}
              pointerEvents="none"
            >
              <View style={styles.bubble}>
                <Text variant="small" color={colors.textSecondary} numberOfLines={1}>
                  {label}
                </Text>
              </View>
            </View>
          )}
          <Circle isSmall={isSmall} isHeld={isHeld} isOpen={isOpen} />
          {isSmall && isFiltering(filter) && (
            <View style={styles.dot} pointerEvents="none">
              <Dot color={hues.danger.bright} size={10} />
            </View>
          )}
        </Animated.View>
      )}
      {isOpen && (
        <CreatorSelectorModal
          {...choices}
          {...filter}
          {...operations}
          items={people}
          isLoading={isLoading}
          selectedScope={filter.scope}
          search={search}
          onSearch={setSearch}
          onClose={() => button.setOpen(false)}
        />
      )}
    </View>
  );
}

type CircleProps = Pick<ButtonLook, 'isSmall' | 'isHeld' | 'isOpen'>;

function Circle({ isSmall, isHeld, isOpen }: CircleProps) {
  const [{ scale, opacity }] = useState(() => ({
    scale: new Animated.Value(1),
    opacity: new Animated.Value(1),
  }));
  useEffect(() => {
    const to = isSmall ? SMALL : { scale: 1, opacity: 1 };
    const useNativeDriver = nativeMotion;
    Animated.parallel([
      Animated.spring(scale, { toValue: to.scale, friction: 7, tension: 90, useNativeDriver }),
      Animated.timing(opacity, { toValue: to.opacity, duration: FADE_MS, useNativeDriver }),
    ]).start();
  }, [isSmall, scale, opacity]);

  return (
    <Animated.View
      style={[
        styles.circle,
        isHeld && styles.held,
        isOpen && styles.open,
        { opacity, transform: [{ scale }] },
      ]}
    >
      <Icon
        name={isOpen ? 'xmark' : 'user-tag'}
        size={iconSize.button}
        color={isOpen ? colors.onStrong : hues.primary.strong}
      />
    </Animated.View>
  );
}

const LONGEST_LABEL = 240;

const styles = StyleSheet.create({
  place: { position: 'absolute', top: 0, left: 0, width: BUTTON_SIZE, height: BUTTON_SIZE },
  // Beside the button, since the page's other floating buttons are above it.
  label: { position: 'absolute', width: LONGEST_LABEL, height: BUTTON_SIZE, justifyContent: 'center' },
  labelFromLeft: { left: BUTTON_SIZE + space.s, alignItems: 'flex-start' },
  labelFromRight: { right: BUTTON_SIZE + space.s, alignItems: 'flex-end' },
  bubble: {
    maxWidth: '100%',
    paddingHorizontal: space.s,
    paddingVertical: space.xs,
    backgroundColor: colors.surface,
    borderRadius: radius.field,
    ...shadow.float,
  },
  circle: {
    width: BUTTON_SIZE,
    height: BUTTON_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.surface,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: BUTTON_SIZE / 2,
    ...shadow.float,
  },
  held: { borderColor: hues.primary.bright, ...shadow.sheet },
  open: { backgroundColor: hues.primary.strong, borderColor: hues.primary.strong },
  dot: { position: 'absolute', top: space.xs, right: space.xs },
});
