import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Text } from '../basics/Text';
import { colors, hues, radius, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';

type SwitchRowProps = {
  title: string;
  hint?: string;
  value: boolean;
  onChange: (value: boolean) => unknown;
  disabled?: boolean;
  /** Rows that belong to the switch, shown while it is on. */
  children?: ReactNode;
};

/** Switch with a title. Pressing anywhere in the row toggles it. */
export function SwitchRow({ title, hint, value, onChange, disabled, children }: SwitchRowProps) {
  return (
    <>
      <Touchable
        role="switch"
        aria-checked={value}
        aria-label={title}
        disabled={disabled}
        onPress={() => onChange(!value)}
        style={styles.row}
      >
        <View style={styles.texts}>
          <Text color={disabled ? colors.disabled : colors.text}>{title}</Text>
          {!!hint && (
            <Text variant="small" color={colors.textMuted}>
              {hint}
            </Text>
          )}
        </View>
        <View style={[styles.track, value && styles.on, disabled && styles.off]}>
          <View style={[styles.knob, value && styles.knobOn]} />
        </View>
      </Touchable>
      {value && children}
    </>
  );
}

const KNOB = 24;
const TRACK = 48;
const GAP = 2;

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.m, minHeight: 52, paddingVertical: space.s },
  texts: { flex: 1, gap: 2 },
  track: {
    width: TRACK,
    height: KNOB + 2 * GAP,
    padding: GAP,
    borderRadius: radius.pill,
    backgroundColor: colors.disabled,
  },
  on: { backgroundColor: hues.primary.strong },
  off: { opacity: 0.5 },
  knob: { width: KNOB, height: KNOB, borderRadius: KNOB / 2, backgroundColor: colors.surface },
  knobOn: { marginLeft: TRACK - KNOB - 2 * GAP },
});
