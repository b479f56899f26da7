import { useState } from 'react';
import { Animated, FlatList, Pressable, StyleSheet, View } from 'react-native';

import { Gradient } from '@/platform/gradient';

import { Icon } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, radius, shadow, space } from '../basics/theme';
import { SearchBox } from '../controls/SearchBox';
import { Overlay } from '../overlay/Overlay';
import { useOverlayAnimation } from '../overlay/OverlayHost';
import type { OverlayMotion } from '../overlay/OverlayLayer';
import { type DropdownOption, filterOptions, type placeList } from './dropdownRules';
import { OptionRow } from './OptionRow';

type DropdownListProps = {
  place: ReturnType<typeof placeList>;
  options: readonly DropdownOption[];
  value?: string | null;
  small?: boolean;
  /** Without it there is no search field. */
  searchPlaceholder?: string;
  onSelect: (value: string) => void;
  onClose: () => void;
};

const MOTION: OverlayMotion = { open: 100, close: 80 };

/** The open list of a dropdown; a tap beside it closes it. */
export function DropdownList(props: DropdownListProps) {
  return (
    <Overlay onBack={props.onClose} motion={MOTION}>
      <Pressable
        onPress={props.onClose}
        style={StyleSheet.absoluteFill}
        focusable={false}
        aria-hidden
        testID="backdrop"
      />
      <Panel {...props} />
    </Overlay>
  );
}

function Panel({ place, options, value, small, searchPlaceholder, onSelect }: DropdownListProps) {
  const { opacity } = useOverlayAnimation();
  const [search, setSearch] = useState('');
  /** More options follow below. If the lower edge falls exactly between two rows, nothing else shows that. */
  const [goesOn, setGoesOn] = useState(false);
  const { upwards, optionsHeight, ...box } = place;
  return (
    <View style={[styles.place, box, upwards && styles.upwards]} pointerEvents="box-none">
      <Animated.View style={[styles.panel, { opacity }]}>
        {searchPlaceholder !== undefined && (
          <SearchBox value={search} onChange={setSearch} placeholder={searchPlaceholder} inList autoFocus />
        )}
        <FlatList
          data={filterOptions(options, search)}
          keyExtractor={(option) => option.value}
          renderItem={({ item }) => (
            <OptionRow
              label={item.label}
              icon={item.icon}
              dot={item.color}
              selected={item.value === value}
              small={small}
              onPress={() => onSelect(item.value)}
            />
          )}
          extraData={value}
          ListEmptyComponent={
            <Text variant="small" color={colors.textMuted} align="center" style={styles.empty}>
              没有匹配的选项
            </Text>
          }
          keyboardShouldPersistTaps="handled"
          persistentScrollbar
          onContentSizeChange={(_, height) => setGoesOn(height - optionsHeight > SLACK)}
          onScroll={({ nativeEvent: { contentSize, layoutMeasurement, contentOffset } }) =>
            setGoesOn(contentSize.height - layoutMeasurement.height - contentOffset.y > SLACK)
          }
          scrollEventThrottle={50}
          style={[styles.options, { maxHeight: optionsHeight }]}
        />
        {goesOn && (
          <View style={styles.more} pointerEvents="none">
            <Gradient colors={FADE} style={styles.fade}>
              <Icon name="chevron-down" size={12} color={colors.textMuted} />
            </Gradient>
          </View>
        )}
      </Animated.View>
    </View>
  );
}

const FADE = ['rgba(255, 255, 255, 0)', colors.surface] as const;
/** If less than this is hidden, no further option follows. */
const SLACK = 12;

const styles = StyleSheet.create({
  place: { position: 'absolute' },
  upwards: { justifyContent: 'flex-end' },
  panel: {
    backgroundColor: colors.surface,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.field,
    overflow: 'hidden',
    ...shadow.float,
  },
  options: { flexGrow: 0 },
  more: { position: 'absolute', right: 0, bottom: 0, left: 0 },
  // Keeps the arrow at the right, clear of the option's text.
  fade: { height: 32, alignItems: 'flex-end', justifyContent: 'flex-end', padding: space.s },
  empty: { padding: space.l },
});
