import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import {
  APP_LOCK_TIMEOUTS,
  type AppLockTimeout,
  authenticateWithBiometric,
  checkBiometric,
  type EffectiveLock,
  expireAppLockConfig,
  loadAppLockConfig,
  resolveEffectiveLock,
  resolveEffectiveLockAtOnce,
  setUserLockEnabled,
  setUserLockTimeout,
} from '@/core/lock/appLock';
import { Chip, hues, Loading, Row, Section, showToast, space, SwitchRow } from '@/ui';

import { InfoRow } from '../InfoRow';
import { useUnsavedAlert } from '../switches/useStoredSwitch';
import { useEachFocus } from '../useEachFocus';

function lockLine({ forced, active, adminOff }: EffectiveLock): string {
  if (forced) return '管理员已强制开启，不可关闭';
  if (active) return '退到桌面超过下方时长后，再次进入需验证身份';
  return adminOff ? '未开启（管理员未强制，可按需自行打开）' : '未开启（可按需自行打开）';
}

const timeoutLine = ({ forced, timeoutMinutes }: EffectiveLock): string =>
  forced
    ? `离开多久后需要重新验证（可自行调整；管理员下发的是默认值，当前 ${timeoutMinutes} 分钟）`
    : '离开多久后需要重新验证';

async function tryFinger(): Promise<void> {
  if (await authenticateWithBiometric('验证指纹以确认安全锁可用')) {
    showToast({ kind: 'success', title: '指纹验证通过，安全锁已生效' });
  } else showToast({ kind: 'error', title: '指纹验证未通过' });
}

export function AppLockSection() {
  const sayUnsaved = useUnsavedAlert();
  const biometrics = useFirstRead(checkBiometric, null);
  const lastHeard = useFirstRead(resolveEffectiveLockAtOnce, null);
  const [present, setLock] = useState<EffectiveLock | null>(null);

  useEachFocus(async (isStill) => {
    await loadAppLockConfig(true);
    const resolved = await resolveEffectiveLock();
    if (isStill()) setLock(resolved);
  });

  const lock = present ?? lastHeard;
  if (!lock) {
    return (
      <LockSection>
        <Loading size="small" />
      </LockSection>
    );
  }

  const show = (changes: Partial<EffectiveLock>) => setLock((shown) => ({ ...(shown ?? lock), ...changes }));
  const flip = async (active: boolean) => {
    if (!(await setUserLockEnabled(active))) return sayUnsaved();
    await expireAppLockConfig();
    show({ active, forced: false });
  };
  const choose = async (timeoutMinutes: AppLockTimeout) =>
    (await setUserLockTimeout(timeoutMinutes)) ? show({ timeoutMinutes }) : sayUnsaved();
  const canCheck = !!biometrics?.supported && biometrics.enrolled;

  return (
    <LockSection>
      <SwitchRow
        title="离开后需指纹验证"
        hint={lockLine(lock)}
        value={lock.active}
        disabled={lock.forced}
        onChange={flip}
      >
        <InfoRow title="超时时长" hint={timeoutLine(lock)} />
        <View style={styles.timeouts}>
          {APP_LOCK_TIMEOUTS.map((minutes) => {
            const isChosen = minutes === lock.timeoutMinutes;
            return (
              <View key={minutes} style={lock.forced && !isChosen && styles.dimmed}>
                <Chip label={`${minutes} 分钟`} selected={isChosen} onPress={() => void choose(minutes)} />
              </View>
            );
          })}
        </View>
      </SwitchRow>
      {!canCheck && (
        <InfoRow
          icon="circle-info"
          iconColor={hues.warning.bright}
          title="本机暂不可用"
          hint="未检测到已录入的指纹/面容，安全锁已自动跳过，不会影响使用"
        />
      )}
      {canCheck && lock.active && (
        <Row label="测试指纹验证" hint="先验证一次，确认返回时能顺利解锁" onPress={tryFinger} />
      )}
    </LockSection>
  );
}

const LockSection = ({ children }: { children: ReactNode }) => (
  <Section title="App 安全锁" icon="fingerprint" collapsible>
    {children}
  </Section>
);

const styles = StyleSheet.create({
  timeouts: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.s },
  dimmed: { opacity: 0.5 },
});
