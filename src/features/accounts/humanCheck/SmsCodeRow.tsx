import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';

import { Text } from '@/ui/basics/Text';
import { colors, space } from '@/ui/basics/theme';
import { Button } from '@/ui/controls/Button';
import { TextField } from '@/ui/controls/TextField';

import type { CheckState, HumanCheck } from './humanCheck';

interface SmsCodeRowProps {
  check: HumanCheck;
  state: CheckState;
  onRequest: () => Promise<void>;
}

/** Field for the SMS code, with a button that requests one. */
export function SmsCodeRow({ check, state, onRequest }: SmsCodeRowProps) {
  const { isLoading, graphic, drag, smsCode, smsCountdown } = state;
  const needsDrag = graphic !== null && !drag;

  useEffect(() => {
    if (smsCountdown === 0) return;
    const timer = setTimeout(check.countDown, 1000);
    return () => clearTimeout(timer);
  }, [check, smsCountdown]);

  return (
    <View style={styles.part}>
      <View style={styles.row}>
        <TextField
          value={smsCode}
          onChangeText={check.typeSmsCode}
          placeholder="请输入短信验证码"
          keypad="integer"
          maxLength={6}
          autoComplete="sms-otp"
          wrapperStyle={styles.code}
        />
        <View style={styles.request}>
          <Button
            label={smsCountdown > 0 ? `${smsCountdown}s` : '获取验证码'}
            kind="soft"
            disabled={isLoading || needsDrag || smsCountdown > 0}
            onPress={onRequest}
          />
        </View>
      </View>
      <Text variant="small" color={colors.textMuted}>
        {needsDrag ? '请先完成上方图形验证，再获取短信验证码' : '验证码 5 分钟内有效，请勿泄露给他人'}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  part: { gap: 6 },
  row: { flexDirection: 'row', gap: space.s },
  code: { flex: 1 },
  /** The button keeps its width while it shows the countdown. */
  request: { minWidth: 112 },
});
