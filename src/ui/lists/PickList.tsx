import { StyleSheet, View } from 'react-native';

import { Icon } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, radius, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { EmptyState } from './EmptyState';
import { List } from './List';
import { CheckMark } from './ListCard';

export type PickItem = {
  value: string;
  label: string;
  /** Second line, below the label. */
  detail?: string;
  /** Maximum number of lines for `detail`; 1 unless given. */
  detailLines?: number;
};

export type PickListProps = {
  items: readonly PickItem[];
  selected: readonly string[];
  onChange: (selected: string[]) => void;
  /** Allows several selected items; otherwise a new choice replaces the current one. */
  multi?: boolean;
  emptyText?: string;
  /** Draws all rows without scrolling, for a page that scrolls as a whole. */
  inline?: boolean;
  /** Set when choosing a row opens something at once: shows an arrow instead of the checkbox. */
  opens?: boolean;
};

/** Selectable rows for a page, a dialog or a sheet. Unless `inline`, dialogs and sheets need `ownScroll`. */
export function PickList({
  items,
  selected,
  onChange,
  multi,
  emptyText = '没有匹配的选项',
  inline,
  opens,
}: PickListProps) {
  const press = (value: string) => {
    if (!multi) onChange([value]);
    else
      onChange(selected.includes(value) ? selected.filter((other) => other !== value) : [...selected, value]);
  };
  const row = (item: PickItem) => (
    <PickRow
      key={item.value}
      item={item}
      selected={selected.includes(item.value)}
      multi={multi}
      narrow={inline}
      opens={opens}
      onPress={press}
    />
  );
  const empty = <EmptyState icon="magnifying-glass" title={emptyText} />;
  return (
    <View style={!inline && styles.shrink}>
      {inline ? (
        items.length ? (
          items.map(row)
        ) : (
          empty
        )
      ) : (
        <List
          data={items}
          keyExtractor={(item) => item.value}
          renderItem={({ item }) => row(item)}
          ListEmptyComponent={empty}
          keyboardShouldPersistTaps="handled"
          style={styles.shrink}
        />
      )}
    </View>
  );
}

type PickRowProps = {
  item: PickItem;
  selected: boolean;
  multi?: boolean;
  narrow?: boolean;
  opens?: boolean;
  /** Text beside the checkbox while selected. */
  badge?: string;
  onPress: (value: string) => void;
};

export function PickRow({ item, selected, multi, narrow, opens, badge, onPress }: PickRowProps) {
  const { value, label, detail, detailLines = 1 } = item;
  return (
    <Touchable
      role={opens ? 'button' : multi ? 'checkbox' : 'radio'}
      aria-checked={opens ? undefined : selected}
      aria-label={label}
      repeat
      onPress={() => onPress(value)}
      style={[styles.row, narrow && styles.narrow, selected && styles.selected]}
      pressedStyle={styles.pressed}
    >
      <View style={styles.texts}>
        <Text numberOfLines={1}>{label}</Text>
        {!!detail && (
          <Text variant="small" color={colors.textMuted} numberOfLines={detailLines}>
            {detail}
          </Text>
        )}
      </View>
      {selected && badge && (
        <Text variant="small" color={hues.primary.strong}>
          {badge}
        </Text>
      )}
      {opens ? <Icon name="chevron-right" color={colors.disabled} /> : <CheckMark checked={selected} />}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  shrink: { flexShrink: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: 52,
    paddingHorizontal: space.l,
  },
  narrow: { paddingHorizontal: space.s },
  selected: { backgroundColor: hues.primary.tint, borderRadius: radius.badge },
  pressed: { backgroundColor: colors.pressed },
  texts: { flex: 1, paddingVertical: space.xs },
});
