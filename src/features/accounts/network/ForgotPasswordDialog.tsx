import { useEffect, useState } from 'react';

import { dismissKeyboard } from '@/platform/keyboard';
import { Text } from '@/ui/basics/Text';
import { colors } from '@/ui/basics/theme';
import { TextField } from '@/ui/controls/TextField';
import { useAlert } from '@/ui/dialogs/AlertProvider';
import { CardDialog } from '@/ui/overlay/CardDialog';

import type { CheckState, HumanCheck } from '../humanCheck/humanCheck';
import { HumanCheckRows } from '../humanCheck/HumanCheckRows';
import { submitForgot } from './networkEntry';

interface ForgotPasswordDialogProps {
  /** The phone number in the sign-in form. */
  typedPhone: string;
  check: HumanCheck;
  checkState: CheckState;
  onClose: () => void;
}

/** Asks an administrator for a one-time password. */
export function ForgotPasswordDialog({ typedPhone, check, checkState, onClose }: ForgotPasswordDialogProps) {
  const alert = useAlert();
  const [phone, setPhone] = useState(typedPhone.trim());
  const [realName, setRealName] = useState('');
  useEffect(() => void check.loadCaptcha(), [check]);

  const submit = async () => {
    if (await submitForgot({ phone, realName }, { alert, check })) onClose();
  };

  return (
    <CardDialog
      title="忘记密码"
      onClose={onClose}
      onOutside={dismissKeyboard}
      buttons={[
        { label: '取消', onPress: onClose },
        { label: '提交申请', onPress: submit },
      ]}
    >
      <Text variant="small" color={colors.textSecondary}>
        请填写注册时使用的手机号与本人真实姓名，管理员核对后会为你重置密码。为防接口被滥用，需先完成图形验证。
      </Text>
      <TextField value={phone} onChangeText={setPhone} placeholder="请输入手机号" keypad="phone" />
      <TextField
        value={realName}
        onChangeText={setRealName}
        placeholder="请输入本人真实姓名"
        autoCapitalize="none"
      />
      <HumanCheckRows check={check} state={checkState} />
      {!checkState.enabled && (
        <Text variant="small" color={colors.textMuted}>
          （当前未开启图形验证，直接提交即可）
        </Text>
      )}
    </CardDialog>
  );
}
