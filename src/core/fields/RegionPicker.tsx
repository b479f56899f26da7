import { useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { Icon } from '@/ui/basics/Icon';
import { Text } from '@/ui/basics/Text';
import { colors, MIN_TOUCH_SIZE, space } from '@/ui/basics/theme';
import { Button } from '@/ui/controls/Button';
import { TextField } from '@/ui/controls/TextField';
import { CardDialog } from '@/ui/overlay/CardDialog';
import { OptionRow } from '@/ui/pickers';

import { choiceFrom, chosenRegion, type RegionChoice } from './regionChoice';
import { REGION_CUSTOM, subRegionsOf, TOP_REGIONS } from './regions';
import { getRegionUsageCounts, recordRegionUsage, sortRegionsByUsage } from './regionUsage';

type RegionPickerProps = {
  visible: boolean;
  /** The stored region text. */
  value: string;
  onConfirm: (region: string) => void;
  /** Also called after each `onConfirm`. */
  onClose: () => void;
  /** Adds an option for no region (in a form) or all regions (in a filter). */
  allowClear?: boolean;
  clearLabel?: string;
};

/** A dialog to choose a region of the sales territory and a county or city in it, or to type another region. */
export function RegionPicker({ visible, value, ...props }: RegionPickerProps) {
  const [regions, setRegions] = useState(TOP_REGIONS);

  useEffect(() => {
    if (!visible) return;
    let isPast = false;
    void getRegionUsageCounts().then((counts) => {
      if (!isPast) setRegions(sortRegionsByUsage(TOP_REGIONS, counts));
    });
    return () => {
      isPast = true;
    };
  }, [visible, value]);

  return visible && <RegionCard key={value} value={value} regions={regions} {...props} />;
}

type RegionCardProps = Omit<RegionPickerProps, 'visible'> & { regions: readonly string[] };

function RegionCard({
  value,
  regions,
  onConfirm,
  onClose,
  allowClear,
  clearLabel = '全部地区',
}: RegionCardProps) {
  const [choice, setChoice] = useState(() => choiceFrom(value));
  const [typed, setTyped] = useState(choice.kind === 'typed' ? value.trim() : '');

  const left = useRef<ScrollView>(null);
  const right = useRef<ScrollView>(null);

  // Scrolls to the stored region when the dialog opens and when the order changes.
  useEffect(() => {
    const stored = choiceFrom(value);
    const { top, sub } = stored.kind === 'region' ? stored : { top: '', sub: '' };
    const frame = requestAnimationFrame(() => {
      scrollToRow(left.current, stored.kind === 'typed' ? regions.length : regions.indexOf(top));
      scrollToRow(right.current, subRegionsOf(top).indexOf(sub));
    });
    return () => cancelAnimationFrame(frame);
  }, [value, regions]);

  const finish = (chosen: RegionChoice, text = typed) => {
    const region = chosenRegion(chosen, text);
    if (region === null && chosen.kind === 'typed') return;
    if (chosen.kind === 'region') void recordRegionUsage(chosen.top);
    if (region !== null) onConfirm(region);
    onClose();
  };
  const top = choice.kind === 'region' ? choice.top : null;

  return (
    <CardDialog
      title="选择所属地区"
      onClose={onClose}
      ownScroll
      buttons={[
        {
          label: '只选地区',
          disabled: choice.kind === 'typed' || choice.kind === 'none',
          onPress: () => finish(choice.kind === 'region' ? { ...choice, sub: '' } : choice),
        },
        { label: '确定', onPress: () => finish(choice) },
      ]}
    >
      <Text variant="small" color={colors.textMuted} style={styles.hint}>
        先选地区，再选县/市/区
      </Text>
      <View style={styles.columns}>
        <ScrollView ref={left} style={styles.left} keyboardShouldPersistTaps="handled">
          {allowClear && (
            <OptionRow
              label={clearLabel}
              selected={choice.kind === 'clear'}
              onPress={() => {
                setChoice({ kind: 'clear' });
                setTyped('');
              }}
            />
          )}
          {regions.map((name) => (
            <OptionRow
              key={name}
              label={name}
              selected={name === top}
              onPress={() => setChoice({ kind: 'region', top: name, sub: '' })}
            />
          ))}
          <OptionRow
            label={REGION_CUSTOM}
            selected={choice.kind === 'typed'}
            unmarked
            onPress={() => setChoice({ kind: 'typed' })}
          />
        </ScrollView>
        <ScrollView
          key={top ?? choice.kind}
          ref={right}
          style={styles.right}
          keyboardShouldPersistTaps="handled"
        >
          {choice.kind === 'region' ? (
            subRegionsOf(choice.top).map((name) => (
              <OptionRow
                key={name}
                label={name}
                selected={name === choice.sub}
                onPress={() => setChoice({ ...choice, sub: name })}
              />
            ))
          ) : choice.kind === 'typed' ? (
            <View style={styles.typed}>
              <TextField
                value={typed}
                onChangeText={setTyped}
                placeholder="请输入地区名称"
                autoFocus={!typed}
                onSubmitEditing={({ nativeEvent }) => finish(choice, nativeEvent.text)}
              />
              <Button
                label={`使用「${typed.trim() || '自定义地区'}」`}
                kind="soft"
                onPress={() => finish(choice)}
              />
            </View>
          ) : (
            <View style={styles.nothing}>
              <Icon name="map" size={32} color={colors.disabled} />
              <Text variant="small" color={colors.textMuted}>
                请先点击左侧地区
              </Text>
            </View>
          )}
        </ScrollView>
      </View>
    </CardDialog>
  );
}

/** Leaves two rows visible above it, to show that there are more. */
function scrollToRow(list: ScrollView | null, row: number) {
  list?.scrollTo({ y: Math.max(0, row - 2) * MIN_TOUCH_SIZE, animated: false });
}

const HEIGHT = 420;

const styles = StyleSheet.create({
  hint: { paddingHorizontal: space.l, paddingBottom: space.m },
  columns: {
    flexDirection: 'row',
    flexShrink: 1,
    height: HEIGHT,
    borderTopWidth: 1,
    borderBottomWidth: 1,
    borderColor: colors.border,
  },
  left: { flex: 9, backgroundColor: colors.pressed },
  right: { flex: 11 },
  typed: { gap: space.m, padding: space.m },
  nothing: { alignItems: 'center', gap: space.m, paddingVertical: space.xxl },
});
