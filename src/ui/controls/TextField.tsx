import { type ReactNode, type Ref, useState } from 'react';
import {
  type StyleProp,
  StyleSheet,
  TextInput,
  type TextInputProps,
  type TextStyle,
  View,
  type ViewStyle,
} from 'react-native';

import { Text } from '../basics/Text';
import {
  colors,
  hues,
  inputTextStyle,
  MAX_FONT_SCALE,
  MIN_TOUCH_SIZE,
  radius,
  space,
  textStyles,
} from '../basics/theme';
import { IconButton } from './Button';
import { mobileNumber } from './mobileNumber';
import { usePlaceholderFit } from './usePlaceholderFit';
import { useTypedText } from './useTypedText';

/** Keyboard settings for each type of field. */
const keypads = {
  text: {},
  phone: { keyboardType: 'phone-pad' },
  integer: { keyboardType: 'number-pad' },
  decimal: { keyboardType: 'decimal-pad' },
  password: { autoCapitalize: 'none', autoCorrect: false },
} as const satisfies Record<string, TextInputProps>;

export type TextFieldProps = Omit<TextInputProps, 'style'> & {
  ref?: Ref<TextInput>;
  label?: string;
  required?: boolean;
  /** Unit shown at the right inside the field, for example "元/度". */
  unit?: string;
  /** Help text below the field. */
  hint?: string;
  /** Error message, shown in red instead of the hint. */
  error?: string | null;
  /** Maximum number of characters; also shows a character count. */
  counter?: number;
  /** Height in lines; more than 1 allows line breaks. */
  lines?: number;
  /** *phone* reduces pasted text to a mobile number. Set `maxLength` to allow any phone number. */
  keypad?: keyof typeof keypads;
  /** Content at the right end inside the field. */
  right?: ReactNode;
  style?: StyleProp<TextStyle>;
  wrapperStyle?: StyleProp<ViewStyle>;
};

export function TextField({
  label,
  required,
  unit,
  hint,
  error,
  counter,
  lines = 1,
  keypad = 'text',
  right,
  style,
  wrapperStyle,
  editable = true,
  value,
  onChangeText,
  onFocus,
  onBlur,
  ...props
}: TextFieldProps) {
  const [focused, setFocused] = useState(false);
  const fit = usePlaceholderFit(lines > 1 ? '' : props.placeholder, value, space.m);
  const isMobile = keypad === 'phone' && props.maxLength === undefined;
  const typed = useTypedText(value, isMobile ? (text) => onChangeText?.(mobileNumber(text)) : onChangeText);
  return (
    <View style={[styles.wrapper, wrapperStyle]}>
      {!!label && <FieldLabel label={label} required={required} />}
      <View
        style={[
          styles.box,
          !editable && styles.locked,
          focused && styles.focused,
          !!error && styles.wrong,
          lines > 1 && styles.tall,
        ]}
      >
        <TextInput
          aria-label={label ?? props.placeholder}
          placeholderTextColor={colors.textMuted}
          maxFontSizeMultiplier={MAX_FONT_SCALE}
          maxLength={counter}
          multiline={lines > 1}
          onLayout={fit.onLayout}
          {...keypads[keypad]}
          {...props}
          {...typed}
          editable={editable}
          onFocus={(event) => {
            setFocused(true);
            onFocus?.(event);
          }}
          onBlur={(event) => {
            setFocused(false);
            onBlur?.(event);
          }}
          style={[
            styles.input,
            fit.style,
            lines > 1 && [styles.multiline, { minHeight: lines * textStyles.field.lineHeight + 2 * space.m }],
            !editable && styles.lockedText,
            style,
          ]}
        />
        {!!unit && (
          <Text color={colors.textMuted} style={styles.unit}>
            {unit}
          </Text>
        )}
        {right}
      </View>
      {(!!error || !!hint || !!counter) && (
        <View style={styles.below}>
          <Text
            variant="small"
            color={error ? hues.danger.strong : colors.textMuted}
            style={styles.hint}
            role={error ? 'alert' : undefined}
          >
            {error || hint}
          </Text>
          {!!counter && (
            <Text variant="small" color={colors.textMuted}>
              {value?.length ?? 0}/{counter}
            </Text>
          )}
        </View>
      )}
    </View>
  );
}

export function FieldLabel({ label, required }: { label: string; required?: boolean }) {
  return (
    <Text variant="small" color={colors.textSecondary}>
      {label}
      {required && (
        <Text variant="small" color={hues.danger.strong}>
          {' *'}
        </Text>
      )}
    </Text>
  );
}

/** Border and background of a form field. */
export const fieldBox: ViewStyle = {
  flexDirection: 'row',
  alignItems: 'center',
  minHeight: 48,
  backgroundColor: colors.surface,
  borderWidth: 1,
  borderColor: colors.border,
  borderRadius: radius.field,
};

export type PasswordInputProps = Omit<TextFieldProps, 'right' | 'lines'> & { iconColor?: string };

/** A field that hides its text until the eye is pressed. */
export function PasswordInput({ iconColor = colors.textMuted, ...props }: PasswordInputProps) {
  const [shown, setShown] = useState(false);
  return (
    <TextField
      keypad="password"
      autoComplete="current-password"
      {...props}
      secureTextEntry={!shown}
      right={
        <IconButton
          icon={shown ? 'eye-slash' : 'eye'}
          label={shown ? '隐藏密码' : '显示密码'}
          color={iconColor}
          size={18}
          onPress={() => setShown(!shown)}
        />
      }
    />
  );
}

const styles = StyleSheet.create({
  wrapper: { gap: 6 },
  box: fieldBox,
  focused: { borderColor: hues.primary.bright },
  wrong: { borderColor: hues.danger.bright },
  locked: { backgroundColor: colors.page },
  lockedText: { color: colors.textSecondary },
  tall: { alignItems: 'flex-start' },
  input: {
    ...inputTextStyle,
    flex: 1,
    minWidth: 0,
    minHeight: MIN_TOUCH_SIZE,
    paddingHorizontal: space.m,
    paddingVertical: 0,
  },
  multiline: { paddingVertical: space.m, textAlignVertical: 'top' },
  unit: { paddingRight: space.m },
  below: { flexDirection: 'row', gap: space.m },
  hint: { flex: 1 },
});
