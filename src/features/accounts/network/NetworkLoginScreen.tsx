import { StyleSheet, View } from 'react-native';

import { AGREEMENTS } from '@/core/start/agreements';
import { Icon } from '@/ui/basics/Icon';
import { Text } from '@/ui/basics/Text';
import { colors, hues, MIN_TOUCH_SIZE, radius, space } from '@/ui/basics/theme';
import { Touchable } from '@/ui/basics/Touchable';
import { Button } from '@/ui/controls/Button';
import { PasswordInput, TextField } from '@/ui/controls/TextField';

import { AgreementDialog } from '../entry/AgreementDialog';
import { AgreementRow } from '../entry/AgreementRow';
import { EntryHint, EntryLink, EntryPage } from '../entry/EntryPage';
import { HumanCheckRows } from '../humanCheck/HumanCheckRows';
import { SmsCodeRow } from '../humanCheck/SmsCodeRow';
import { NewPasswordInput } from '../passwords/NewPasswordInput';
import { ForgotPasswordDialog } from './ForgotPasswordDialog';
import { useNetworkEntry } from './useNetworkEntry';

/** Screen for signing in to the network edition and registering. */
export function NetworkLogin() {
  const entry = useNetworkEntry();
  const { form, change, isLogin, check, checkState, dialog } = entry;
  const isMismatch = form.password !== '' && form.confirm !== '' && form.password !== form.confirm;

  return (
    <EntryPage
      // Starts the other form at the top, since the link to it is below the current one.
      key={String(isLogin)}
      hint="网络版本 · 数据云端同步"
      links={
        <>
          <EntryLink label="使用离线版本 →" onPress={entry.goOffline} />
          <EntryLink
            lead={isLogin ? '还没有账号？' : '已有账号？'}
            label={isLogin ? '去注册' : '去登录'}
            onPress={entry.toggleMode}
          />
        </>
      }
    >
      <TextField
        value={form.phone}
        onChangeText={(phone) => change({ phone })}
        placeholder="请输入手机号"
        keypad="phone"
        autoCapitalize="none"
        autoComplete={isLogin ? 'off' : 'username'}
        importantForAutofill={isLogin ? 'no' : 'yes'}
      />
      {isLogin && entry.canFill && (
        <FillButton isFilling={entry.isFilling} onPress={entry.handleUnlockFill} />
      )}
      {isLogin ? (
        <PasswordInput
          value={form.password}
          onChangeText={(password) => change({ password })}
          placeholder="请输入密码"
          autoComplete="off"
          importantForAutofill="no"
        />
      ) : (
        <>
          <NewPasswordInput
            value={form.password}
            onChangeText={(password) => change({ password })}
            phone={form.phone}
            countsLength
            placeholder="请输入密码"
          />
          <PasswordInput
            value={form.confirm}
            onChangeText={(confirm) => change({ confirm })}
            placeholder="请再次输入密码"
            autoComplete="new-password"
            error={isMismatch ? '两次输入的密码不一致' : null}
          />
          <TextField
            value={form.realName}
            onChangeText={(realName) => change({ realName })}
            placeholder="请输入真实姓名（用户名，必填）"
            autoCapitalize="none"
          />
        </>
      )}
      <HumanCheckRows check={check} state={checkState} />
      {entry.offersSms && <SmsCodeRow check={check} state={checkState} onRequest={entry.sendSms} />}
      <AgreementRow
        title={AGREEMENTS.network.title}
        isTicked={entry.hasAgreed}
        onTick={entry.toggleAgreed}
        onOpen={entry.openAgreement}
      />
      <Button label={isLogin ? '登 录' : '注 册'} busy={entry.isBusy} onPress={entry.submit} />
      {isLogin && <EntryLink label="忘记密码？" onPress={entry.openForgot} />}
      <EntryHint>
        手机号即登录账号，请确认后使用。首次注册的手机号将与该账号永久绑定，之后无法修改。
      </EntryHint>

      {dialog === 'agreement' && (
        <AgreementDialog
          edition="network"
          onAgree={entry.agree}
          refusal={{ label: '关闭', onPress: entry.closeDialog }}
        />
      )}
      {dialog === 'forgot' && (
        <ForgotPasswordDialog
          typedPhone={form.phone}
          check={check}
          checkState={checkState}
          onClose={entry.closeDialog}
        />
      )}
    </EntryPage>
  );
}

function FillButton({ isFilling, onPress }: { isFilling: boolean; onPress: () => Promise<void> }) {
  return (
    <Touchable onPress={onPress} disabled={isFilling} aria-busy={isFilling} style={styles.fill}>
      <Icon name="fingerprint" size={20} color={hues.primary.strong} />
      <View style={styles.fillText}>
        <Text variant="small" color={isFilling ? colors.textMuted : hues.primary.strong}>
          {isFilling ? '正在验证…' : '指纹/锁屏解锁，自动填入本机已保存的密码'}
        </Text>
      </View>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  fill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    minHeight: MIN_TOUCH_SIZE,
    paddingHorizontal: space.m,
    borderRadius: radius.field,
    backgroundColor: hues.primary.tint,
  },
  fillText: { flex: 1 },
});
