import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { getDeviceId } from '@/core/session/deviceIdentity';
import {
  credentialStorageAvailable,
  isSavePasswordEnabled,
  setSavePasswordEnabled,
} from '@/features/accounts';
import { useAuth } from '@/features/accounts/views';
import { copyText } from '@/platform/clipboard';
import {
  colors,
  IconButton,
  iconSize,
  Row,
  Section,
  showToast,
  space,
  SwitchRow,
  Text,
  useAlert,
} from '@/ui';

import { useStoredSwitch } from '../switches/useStoredSwitch';
import { accountName, accountPhone } from './accountDetails';
import { PhoneDialog } from './PhoneDialog';

export function AccountSection({ isNetwork }: { isNetwork: boolean }) {
  const router = useSafeRouter();
  const alert = useAlert();
  const { user } = useAuth();
  const deviceId = useFirstRead(getDeviceId, '');
  const name = useFirstRead(() => accountName(user), '');
  const keepPassword = useStoredSwitch({ read: isSavePasswordEnabled, write: setSavePasswordEnabled });
  const [phone, setPhone] = useState('');
  const [isEditingPhone, setEditingPhone] = useState(false);
  useEffect(() => void accountPhone(user).then(setPhone), [user]);

  const flipKeepPassword = async (isOn: boolean) => {
    if (!(await keepPassword.onChange(isOn))) return;
    if (isOn) void alert.showSuccess('已开启', '下次登录成功将加密保存密码');
    else void alert.showSuccess('已关闭', '已删除本机保存的密码');
  };

  return (
    <Section title="账号管理" icon="user" collapsible>
      <Detail label="手机号（登录账号）" what="手机号" value={phone} missing="未绑定" hasButton={!!phone} />
      <Text variant="small" color={colors.textMuted}>
        手机号即登录账号，不支持修改（修改后将无法登录）
      </Text>
      <Detail label="设备码" value={deviceId} />
      {isNetwork && <Row label="修改密码" onPress={() => router.push('/network/change-password')} />}
      {isNetwork && credentialStorageAvailable() && (
        <SwitchRow
          title="保存本机密码"
          hint="加密存在本机，下次登录需指纹/锁屏解锁后填入；关闭即删除"
          value={keepPassword.value}
          onChange={flipKeepPassword}
        />
      )}
      <Detail label="用户名" value={name} missing="未设置" />
      {isEditingPhone && (
        <PhoneDialog hasPhone={!!phone} onSaved={setPhone} onClose={() => setEditingPhone(false)} />
      )}
    </Section>
  );
}

interface DetailProps {
  label: string;
  /** Used in the message after copying; defaults to the label. */
  what?: string;
  value: string;
  missing?: string;
  hasButton?: boolean;
}

function Detail({ label, what = label, value, missing, hasButton = true }: DetailProps) {
  const alert = useAlert();
  const copy = () =>
    copyText(value).then(
      () => void alert.showSuccess('已复制', `${what}已复制到剪贴板`),
      () => showToast({ kind: 'error', title: '复制失败' }),
    );
  return (
    <View style={styles.detail}>
      <View style={styles.texts}>
        <Text variant="small" color={colors.textMuted}>
          {label}
        </Text>
        <Text selectable color={value ? colors.text : colors.textMuted}>
          {value || missing}
        </Text>
      </View>
      {hasButton && (
        <IconButton
          icon="copy"
          label={`复制${what}`}
          tone="primary"
          size={iconSize.row}
          disabled={!value}
          onPress={copy}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  detail: { flexDirection: 'row', alignItems: 'center', gap: space.s, paddingVertical: space.s },
  texts: { flex: 1 },
});
