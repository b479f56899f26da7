import { StyleSheet, View } from 'react-native';

import { Text } from '@/ui/basics/Text';
import { hues } from '@/ui/basics/theme';
import { PasswordInput, type PasswordInputProps } from '@/ui/controls/TextField';

import { checkPasswordLocal, MIN_PASSWORD_LEN } from './passwordRules';

type NewPasswordInputProps = PasswordInputProps & {
  value: string;
  /** Phone number of the account, which the password must not contain. */
  phone: string;
  /** Shows the length of the password while it is too short. */
  countsLength?: boolean;
};

/** A field for a new password, which is checked while typing. */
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
