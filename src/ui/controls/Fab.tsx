import { StyleSheet } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { colors, hues, iconSize, shadow, space, type Tone } from '../basics/theme';
import { Touchable } from '../basics/Touchable';

export type FabProps = {
  icon: IconName;
  label: string;
  onPress: () => unknown;
  onLongPress?: () => void;
  tone?: Tone;
  /** 0 at the lower right, the next ones in a row to its left. */
  place?: number;
  /** From the lower edge. */
  bottom?: number;
};

export const FAB_SIZE = 52;

/** The main action of a list, floating over it; the list ends with `FAB_CLEARANCE` of free space. */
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
      style={[
        styles.fab,
        { right: space.l + place * (FAB_SIZE + space.l), bottom, backgroundColor: hues[tone].strong },
      ]}
    >
      <Icon name={icon} size={iconSize.tab} color={colors.onStrong} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  fab: {
    position: 'absolute',
    width: FAB_SIZE,
    height: FAB_SIZE,
    borderRadius: FAB_SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
    ...shadow.float,
  },
});
