import { useEffect, useState } from 'react';
import { Modal, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { useWatched } from '@/core/lib/Watched';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { onBackButton } from '@/platform/backButton';
import { dismissKeyboard } from '@/platform/keyboard';
import { Icon } from '@/ui/basics/Icon';
import { Text } from '@/ui/basics/Text';
import { colors, hues, iconSize, radius, space } from '@/ui/basics/theme';
import { Button } from '@/ui/controls/Button';

import { type LockCard, LockKeeper } from './lockKeeper';

/** Covers the app until the user has verified their identity. Mounted once, last in the root layout. */
export function AppLockGate() {
  const router = useSafeRouter();
  const [keeper] = useState(() => new LockKeeper());
  const card = useWatched(keeper);
  const { isLocked } = card;

  useEffect(() => keeper.start(), [keeper]);
  useEffect(() => {
    if (!isLocked) return;
    dismissKeyboard();
    return onBackButton(() => true, 'lock');
  }, [isLocked]);

  return (
    // A modal, so that the content beneath can't be reached by screen readers or a keyboard.
    <Modal
      visible={isLocked}
      animationType="fade"
      statusBarTranslucent
      navigationBarTranslucent
      onRequestClose={() => {}}
    >
      <LockScreen
        {...card}
        onCheck={() => void keeper.check()}
        onSignOut={() => keeper.signOut((path) => router.replace(path))}
      />
    </Modal>
  );
}

type LockScreenProps = LockCard & { onCheck: () => void; onSignOut: () => Promise<void> };

function LockScreen({ isChecking, error, onCheck, onSignOut, ...card }: LockScreenProps) {
  const { top, bottom } = useSafeAreaInsets();
  return (
    <View style={[styles.screen, { paddingTop: top + space.xl, paddingBottom: bottom + space.l }]}>
      <View style={styles.middle}>
        <View style={styles.badge}>
          <Icon name="fingerprint" size={iconSize.empty} color={hues.primary.strong} />
        </View>
        <Text variant="heading" role="heading">
          已锁定
        </Text>
        <Text color={colors.textSecondary} align="center">
          {reasonText(card)}
        </Text>
        {!!error && (
          <Text color={hues.danger.strong} align="center" role="alert">
            {error}
          </Text>
        )}
      </View>
      <View style={styles.actions}>
        <Button
          label={isChecking ? '验证中…' : '指纹验证'}
          icon="fingerprint"
          disabled={isChecking}
          onPress={onCheck}
        />
        <Button label="退出登录" kind="text" onPress={onSignOut} />
        <Text variant="small" color={colors.textMuted} align="center">
          验证优先使用指纹 / 面容；连错多次将自动改用手机锁屏密码。
        </Text>
      </View>
    </View>
  );
}

function reasonText({ reason, timeoutMinutes }: Pick<LockCard, 'reason' | 'timeoutMinutes'>): string {
  switch (reason) {
    case 'manual':
      return '已手动锁定，需验证身份后继续';
    case 'cold':
      return '为保护客户资料，打开 App 需验证身份';
    case 'timeout':
      return `离开超过 ${timeoutMinutes} 分钟，需验证身份后继续`;
  }
}

const BADGE = 96;

const styles = StyleSheet.create({
  screen: { flex: 1, paddingHorizontal: space.xl, backgroundColor: colors.surface },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: space.m },
  badge: {
    width: BADGE,
    height: BADGE,
    marginBottom: space.s,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: hues.primary.tint,
  },
  actions: { gap: space.m },
});
