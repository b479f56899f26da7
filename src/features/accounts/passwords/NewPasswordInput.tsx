import { StyleSheet, View } from 'react-native';

import { Text } from '@/ui/basics/Text';
import { hues } from '@/ui/basics/theme';
import { PasswordInput, type PasswordInputProps } from '@/ui/controls/TextField';

import { checkPasswordLocal, MIN_PASSWORD_LEN } from './passwordRules';

type NewPasswordInputProps = PasswordInputProps & {
  value: string;
  /** Whose password it becomes: it must not hold the number. */
  phone: string;
  /** Says how long the password is, as long as it is too short. */
  countsLength?: boolean;
};

/** A field for a new password that judges it while it is typed. */
export function NewPasswordInput({ value, phone, countsLength, ...props }: NewPasswordInputProps) {
  const { ok, msg } = checkPasswordLocal(value, phone);
  const length = countsLength && value.length < MIN_PASSWORD_LEN ? `（当前 ${value.length} 位）` : '';
  return (
    <View style={styles.part}>
      <PasswordInput
        autoComplete="new-password"
        {...props}
        value={value}
        error={value && !ok ? `${msg}${length}` : null}
      />
      {!!value && ok && (
        <Text variant="small" color={hues.success.strong}>
          ✓ 密码符合要求
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({ part: { gap: 6 } });
