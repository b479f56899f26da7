import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Badge } from '../basics/badges';
import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, radius, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { SearchBox } from '../controls/SearchBox';
import { EmptyState } from './EmptyState';
import { List } from './List';
import { CheckMark } from './ListCard';

export type PickItem = {
  value: string;
  label: string;
  /** A second line. */
  detail?: string;
  /** One unless given. */
  detailLines?: number;
  /** A small grey badge at the right. */
  tag?: string;
  icon?: IconName;
};

export type PickListProps = {
  items: readonly PickItem[];
  selected: readonly string[];
  onChange: (selected: string[]) => void;
  /** Allows several selected items; otherwise a new choice replaces the current one. */
  multi?: boolean;
  /** Placeholder of a search field that narrows the list. */
  search?: string;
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
  search,
  emptyText = '没有匹配的选项',
  inline,
  opens,
}: PickListProps) {
  const [query, setQuery] = useState('');
  const shown = filterItems(items, query);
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
      {!!search && (
        <View style={[styles.search, inline && styles.narrow]}>
          <SearchBox value={query} onChange={setQuery} placeholder={search} />
        </View>
      )}
      {inline ? (
        shown.length ? (
          shown.map(row)
        ) : (
          empty
        )
      ) : (
        <List
          data={shown}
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

function filterItems(items: readonly PickItem[], query: string): readonly PickItem[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return items;
  return items.filter(({ label, detail = '' }) => `${label}\n${detail}`.toLowerCase().includes(wanted));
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
  const { value, label, detail, detailLines = 1, tag, icon } = item;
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
      {icon && <Icon name={icon} color={hues.primary.bright} aligned />}
      <View style={styles.texts}>
        <Text numberOfLines={1}>{label}</Text>
        {!!detail && (
          <Text variant="small" color={colors.textMuted} numberOfLines={detailLines}>
            {detail}
          </Text>
        )}
      </View>
      {!!tag && (
        <View style={styles.tag}>
          <Badge label={tag} />
        </View>
      )}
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
  search: { paddingHorizontal: space.l, paddingBottom: space.s },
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
  tag: { maxWidth: '40%', overflow: 'hidden' },
  texts: { flex: 1, paddingVertical: space.xs },
});
