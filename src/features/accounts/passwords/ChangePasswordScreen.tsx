import { useState } from 'react';
import { View } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { useBackButton } from '@/core/navigation/focus';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { isForceChangePassword } from '@/core/session/forcePassword';
import { getNetUser } from '@/core/session/netToken';
import { Text } from '@/ui/basics/Text';
import { colors } from '@/ui/basics/theme';
import { Button } from '@/ui/controls/Button';
import { PasswordInput } from '@/ui/controls/TextField';
import { showToast } from '@/ui/feedback/toast';
import { Screen } from '@/ui/frame/Screen';
import { ScreenHeader } from '@/ui/frame/ScreenHeader';

import { EntryCard, entryColumn } from '../entry/EntryCard';
import { Notice } from '../entry/Notice';
import { NETWORK_ROUTE } from '../network/networkSession';
import { changePassword } from './changePassword';
import { NewPasswordInput } from './NewPasswordInput';
import { MIN_PASSWORD_LEN } from './passwordRules';

interface Account {
  /** The password was set by an administrator, and the user must change it before continuing. */
  isForced: boolean;
  phone: string;
}

async function loadAccount(): Promise<Account> {
  const user = await getNetUser().catch(() => null);
  return { isForced: await isForceChangePassword(), phone: String(user?.phone ?? '') };
}

export function NetworkChangePasswordPage() {
  const router = useSafeRouter();
  const back = useNetBack();
  const account = useFirstRead(loadAccount, null);
  const [old, setOld] = useState('');
  const [next, setNext] = useState('');
  const [confirm, setConfirm] = useState('');
  const isForced = account?.isForced === true;

  useBackButton(() => undefined, isForced);

  const onSubmit = async () => {
    if (!account) return;
    const refusal = await changePassword({ old, next, confirm, phone: account.phone });
    if (refusal) {
      showToast({ kind: 'error', ...refusal });
      return;
    }
    showToast({ kind: 'success', title: '密码已修改，请牢记新密码' });
    if (account.isForced) router.replace(NETWORK_ROUTE);
    else back();
  };

  return (
    <Screen safeAreaEdges={['top', 'left', 'right']}>
      <ScreenHeader
        title={isForced ? '请先修改密码' : '修改密码'}
        onBack={account && !isForced ? back : undefined}
      />
      <View style={entryColumn}>
        {isForced && (
          <Notice tone="warning" title="这是管理员重置的一次性临时密码">
            该密码只能登录这一次。请现在设置新密码，完成后才能进入系统（拍照、客户等功能暂时不可用）。
          </Notice>
        )}
        <EntryCard>
          <PasswordInput
            label="原密码"
            value={old}
            onChangeText={setOld}
            placeholder="请输入原密码（临时密码填这里）"
          />
          <NewPasswordInput
            label="新密码"
            value={next}
            onChangeText={setNext}
            phone={account?.phone ?? ''}
            placeholder="请输入新密码"
          />
          <PasswordInput
            label="确认新密码"
            value={confirm}
            onChangeText={setConfirm}
            placeholder="请再次输入新密码"
            autoComplete="new-password"
            error={confirm && confirm !== next ? '两次输入的新密码不一致' : null}
          />
          <Text variant="small" color={colors.textMuted}>
            {`密码规则：至少 ${MIN_PASSWORD_LEN} 位，需含字母和数字，不能是常见弱口令， 也不能与最近 3 次使用过的密码相同，且不能包含手机号。`}
          </Text>
        </EntryCard>
        <Button label="确认修改" disabled={!account} onPress={onSubmit} />
        {isForced && (
          <Text variant="caption" color={colors.textMuted} align="center">
            忘记临时密码？请联系管理员在「团队与权限 → 用户」里重新重置。
          </Text>
        )}
      </View>
    </Screen>
  );
}
