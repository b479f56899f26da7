import { useState } from 'react';

import { CardDialog, TextField, useAlert } from '@/ui';

import { isSavablePhone, storeAccountPhone } from './accountDetails';

interface PhoneDialogProps {
  hasPhone: boolean;
  onSaved: (phone: string) => void;
  onClose: () => void;
}

/**
 * Dialog for changing the account's phone number. Nothing opens it as long as users sign in with that number.
 */
export function PhoneDialog({ hasPhone, onSaved, onClose }: PhoneDialogProps) {
  const alert = useAlert();
  const [typed, setTyped] = useState('');

  const handleSavePhone = async () => {
    const phone = typed.trim();
    if (!isSavablePhone(phone)) return void alert.showWarning('格式错误', '请输入 11 位手机号');
    await storeAccountPhone(phone).then(
      () => {
        onSaved(phone);
        onClose();
        void alert.showSuccess('已保存', phone ? '手机号已更新' : '手机号已清除');
      },
      () => void alert.showWarning('保存失败', '请稍后重试'),
    );
  };

  return (
    <CardDialog
      title={hasPhone ? '修改手机号' : '添加手机号'}
      onClose={onClose}
      buttons={[
        { label: '取消', onPress: onClose },
        { label: '保存', onPress: handleSavePhone },
      ]}
    >
      <TextField placeholder="请输入 11 位手机号" keypad="phone" value={typed} onChangeText={setTyped} />
    </CardDialog>
  );
}
