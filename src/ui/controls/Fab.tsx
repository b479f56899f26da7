import { StyleSheet } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { colors, hues, iconSize, shadow, space, type Tone } from '../basics/theme';
import { Touchable } from '../basics/Touchable';

type FabProps = {
  icon: IconName;
  label: string;
  onPress: () => unknown;
  onLongPress?: () => void;
  tone?: Tone;
  /** In the column at the right edge, 0 the lowest. A people filter rests at 0 and shares its `bottom`. */
  place?: number;
  /** Of the column, from the lower edge. */
  bottom?: number;
};

const FAB_SIZE = 52;

const STEP = FAB_SIZE + space.m;

/** The free space that a list ends with, so that its last row or pager comes clear of a column of so many buttons. */
export const fabClearance = (buttons: number, bottom: number = space.xl): number =>
  buttons > 0 ? bottom + buttons * STEP : space.l;

/** The main action of a list, floating over it; the list ends with `fabClearance` of free space. */
export function Fab({
  icon,
  label,
  onPress,
  onLongPress,
  tone = 'primary',
  place = 0,
  bottom = space.xl,
}: FabProps) {
  return (
    <Touchable
      onPress={onPress}
      onLongPress={onLongPress}
      aria-label={label}
      style={[styles.fab, { bottom: bottom + place * STEP, backgroundColor: hues[tone].strong }]}
    >
      <Icon name={icon} size={iconSize.tab} color={colors.onStrong} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  fab: {
    position: 'absolute',
    right: space.l,
    width: FAB_SIZE,
    height: FAB_SIZE,
    borderRadius: FAB_SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
    ...shadow.float,
  },
});
