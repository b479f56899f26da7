import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';

import { dismissKeyboard } from '@/platform/keyboard';
import { colors, IconButton, MIN_TOUCH_SIZE, radius, SearchBox, shadow, space, Text, Touchable } from '@/ui';

import { type Searchable, searchMap } from './search';

interface MapSearchBarProps<Item> {
  items: readonly Item[];
  onPick: (item: Item) => void;
  onBack: () => void;
  /** Called when the results are shown or hidden. */
  onOpenChange?: (isOpen: boolean) => void;
  /** Hides the results when the field loses focus, unless the user has pressed the search key or button. */
  closesOnLeave?: boolean;
}

/** Distance from the top of the map to the space below the search bar. */
export const BELOW_SEARCH_BAR = space.s + MIN_TOUCH_SIZE + space.s;

/** Delays hiding the results: a tap on one of them first takes the focus from the field. */
const LEAVE_MS = 250;
/** As many rows as are visible, so that a keystroke draws no more. */
const FIRST_ROWS = 6;

/** Back button and search field, floating at the top of a map. The typed text stays in its own state. */
export function MapSearchBar<Item extends Searchable>({
  items,
  onPick,
  onBack,
  onOpenChange,
  closesOnLeave,
}: MapSearchBarProps<Item>) {
  const [text, setText] = useState('');
  const [isOpen, setOpen] = useState(false);
  const wasAskedFor = useRef(false);
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isShown = isOpen && text.trim() !== '';

  const tell = useEffectEvent((shown: boolean) => onOpenChange?.(shown));
  useEffect(() => tell(isShown), [isShown]);

  const open = (askedFor: boolean) => {
    clearTimeout(leaving.current);
    wasAskedFor.current = askedFor;
    setOpen(true);
  };
  const leave = () => {
    if (closesOnLeave && !wasAskedFor.current) leaving.current = setTimeout(() => setOpen(false), LEAVE_MS);
  };
  const pick = (item: Item) => {
    setOpen(false);
    setText(item.name);
    dismissKeyboard();
    onPick(item);
  };

  return (
    <View style={styles.bar} pointerEvents="box-none">
      <View style={styles.row} pointerEvents="box-none">
        <IconButton icon="chevron-left" label="返回" kind="floating" onPress={onBack} />
        <View style={styles.box}>
          <SearchBox
            floating
            value={text}
            placeholder="搜索我的客户（名称/电话/地址）"
            button="搜索"
            onChange={(typed) => {
              setText(typed);
              open(false);
            }}
            onFocus={() => open(false)}
            onSubmit={() => open(true)}
            onBlur={leave}
          />
        </View>
      </View>
      {isShown && (
        <FlatList
          data={searchMap(items, text)}
          keyExtractor={({ id }, index) => id || String(index)}
          renderItem={({ item }) => <Result item={item} onPick={pick} />}
          initialNumToRender={FIRST_ROWS}
          keyboardShouldPersistTaps="handled"
          style={styles.results}
          ListEmptyComponent={
            <Text color={colors.textMuted} align="center" style={styles.none}>
              没有找到匹配的客户
            </Text>
          }
        />
      )}
    </View>
  );
}

function Result<Item extends Searchable>({ item, onPick }: { item: Item; onPick: (item: Item) => void }) {
  return (
    <Touchable onPress={() => onPick(item)} aria-label={item.name} style={styles.result}>
      <Text numberOfLines={1}>{item.name}</Text>
      {item.address !== '' && (
        <Text variant="small" color={colors.textMuted} numberOfLines={1}>
          {item.address}
        </Text>
      )}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  bar: { position: 'absolute', top: space.s, left: space.m, right: space.m, gap: space.xs },
  row: { flexDirection: 'row', gap: space.s },
  box: { flex: 1 },
  results: { maxHeight: 300, backgroundColor: colors.surface, borderRadius: radius.field, ...shadow.float },
  result: { minHeight: 52, justifyContent: 'center', paddingHorizontal: space.l, paddingVertical: 6 },
  none: { padding: space.l },
});
