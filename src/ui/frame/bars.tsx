import { StyleSheet, View } from 'react-native';

import { Text } from '../basics/Text';
import { colors, MIN_TOUCH_SIZE, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { Button, type ButtonProps } from '../controls/Button';
import { CheckMark } from '../lists/ListCard';
import { ButtonRow } from '../overlay/CardDialog';
import { useBarStyle } from './Screen';

type SaveBarProps = { /** Of equal width, the main one last. */ buttons: ButtonProps[] };

/** Stays at the lower edge of a form. */
export function SaveBar({ buttons }: SaveBarProps) {
  const barStyle = useBarStyle('bottom', space.m);
  return <ButtonRow buttons={buttons} style={[styles.bar, styles.save, barStyle]} />;
}

type SelectionMark = { label: string; checked: boolean; onPress: () => void };

type SelectionBarProps = {
  /** Checkboxes such as "全选" and "选本页". */
  marks: SelectionMark[];
  /** Text such as "已选 3 项". */
  count?: string;
  actions: ButtonProps[];
  /** Says why there is nothing to do. */
  hint?: string;
  /** *top*: above the list; *bottom*: at the screen's lower edge. */
  edge?: 'top' | 'bottom';
  /** Square marks, as on photos. */
  square?: boolean;
};

/** Actions for the selected rows. Hide floating buttons while it is shown. */
export function SelectionBar({ marks, count, actions, hint, edge = 'top', square }: SelectionBarProps) {
  const barStyle = useBarStyle('bottom', space.s);
  // On a narrow phone there is no room for the count beside two checkboxes.
  const isCrowded = marks.length > 1;
  const counted = !!count && (
    <Text color={colors.textSecondary} align="right" style={styles.count}>
      {count}
    </Text>
  );
  const isOneRow = marks.length === 0 || marks.length + actions.length + (count ? 1 : 0) <= 2;
  return (
    <View
      style={[
        styles.selection,
        isOneRow && styles.oneRow,
        edge === 'bottom' ? [styles.bar, barStyle] : styles.above,
      ]}
    >
      <View style={styles.marks}>
        {marks.map(({ label, checked, onPress }) => (
          <Touchable
            key={label}
            role="checkbox"
            aria-checked={checked}
            aria-label={label}
            repeat
            onPress={onPress}
            style={styles.mark}
          >
            <CheckMark checked={checked} square={square} />
            <Text>{label}</Text>
          </Touchable>
        ))}
        {!isCrowded && counted}
      </View>
      <View style={styles.actions}>
        {actions.map((action) => (
          <Button key={action.label} kind="soft" small {...action} />
        ))}
        {isCrowded && counted}
        {!!hint && <Text color={colors.textMuted}>{hint}</Text>}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { backgroundColor: colors.surface, borderTopWidth: 1, borderTopColor: colors.border },
  save: { paddingTop: space.m },
  selection: { paddingHorizontal: space.l, paddingTop: space.xs },
  oneRow: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingTop: space.s,
  },
  above: {
    paddingBottom: space.s,
    backgroundColor: colors.surface,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
  },
  marks: { flexDirection: 'row', alignItems: 'center', flexWrap: 'wrap', columnGap: space.l },
  mark: { flexDirection: 'row', alignItems: 'center', gap: space.s, minHeight: MIN_TOUCH_SIZE },
  count: { flexGrow: 1, paddingVertical: space.xs },
  actions: { flexDirection: 'row', alignItems: 'center', flexWrap: 'wrap', gap: space.s },
});
