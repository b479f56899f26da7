import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, iconSize, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { Chip } from '../controls/chips';
import { fieldBox, FieldLabel } from '../controls/TextField';

export type PickerFieldProps = {
  label?: string;
  required?: boolean;
  /** The chosen value as text. */
  text?: string;
  placeholder?: string;
  icon: IconName;
  onPress: () => void;
  /** Shows its value and takes no press. */
  locked?: boolean;
  /** Adds a blue border. */
  marked?: boolean;
  /** For a field half as wide as its form: smaller padding and placeholder, so that a date fits. */
  tight?: boolean;
  /** Error message, shown in red below the field. */
  error?: string | null;
  /** Common choices below the field. */
  quick?: readonly { label: string; selected?: boolean; onPress: () => void }[];
};

/** Looks like a text field and opens a picker. */
export function PickerField({
  label,
  required,
  text,
  placeholder = '请选择',
  icon,
  onPress,
  locked,
  marked,
  tight,
  error,
  quick = [],
}: PickerFieldProps) {
  return (
    <View style={styles.wrapper}>
      {!!label && <FieldLabel label={label} required={required} />}
      <Touchable
        onPress={onPress}
        disabled={locked}
        aria-label={[label, text || placeholder].filter(Boolean).join(' ')}
        style={[
          fieldBox,
          styles.box,
          locked && styles.locked,
          marked && styles.marked,
          tight && styles.tight,
          !!error && styles.wrong,
        ]}
      >
        <Text
          variant={tight && !text ? 'body' : 'field'}
          textBreakStrategy="balanced"
          color={!text ? colors.textMuted : locked ? colors.textSecondary : colors.text}
          style={styles.text}
        >
          {text || placeholder}
        </Text>
        <Icon name={icon} size={iconSize.row} color={locked ? colors.disabled : colors.textMuted} />
      </Touchable>
      {!!error && (
        <Text variant="small" color={hues.danger.strong} role="alert">
          {error}
        </Text>
      )}
      {!locked && quick.length > 0 && (
        <View style={styles.quick}>
          {quick.map((choice) => (
            <Chip key={choice.label} {...choice} />
          ))}
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  wrapper: { gap: 6 },
  box: { gap: space.s, paddingHorizontal: space.m },
  locked: { backgroundColor: colors.page },
  marked: { borderColor: hues.primary.bright },
  tight: { gap: space.xs, paddingHorizontal: space.s },
  wrong: { borderColor: hues.danger.bright },
  text: { flex: 1 },
  quick: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.s },
});
