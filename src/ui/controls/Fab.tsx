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
  /**
   * Position in the column of buttons at the right edge; 0 is the lowest. A people filter button takes position
   * 0 and has to use the same `bottom`.
   */
  place?: number;
  /** Distance between the column and the lower edge. */
  bottom?: number;
};

const FAB_SIZE = 52;

const STEP = FAB_SIZE + space.m;

/**
 * Returns the space to leave at the end of a list, so that this many floating buttons don't cover its last row
 * or pager.
 */
export const fabClearance = (buttons: number, bottom: number = space.xl): number =>
  buttons > 0 ? bottom + buttons * STEP : space.l;

/** Floating button for the main action of a list. The list needs `fabClearance` as padding at its end. */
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
