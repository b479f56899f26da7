import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useOnFocus } from '@/core/navigation/focus';
import { openSystemSettings } from '@/platform/linking';
import { Button, colors, hues, Section, showAlert, showToast, space, Text } from '@/ui';

import { attempt } from '../notifications/attempt';
import {
  getNotificationPermissionStatus,
  initNotificationService,
  isNotificationEnabled,
  requestNotificationPermission,
} from '../notifications/notificationService';

interface Standing {
  isOn: boolean;
  isDenied: boolean;
}

const readStanding = () =>
  attempt('Check notification permission error:', async (): Promise<Standing> => {
    await initNotificationService();
    const isOn = await isNotificationEnabled();
    return { isOn, isDenied: (await getNotificationPermissionStatus()) === 'denied' };
  });

const handleOpenNotificationSettings = () =>
  openSystemSettings().catch((error: unknown) => {
    console.error('Open settings error:', error);
    showAlert('提示', '无法打开设置页面，请手动在系统设置中开启通知权限');
  });

/** Asks for the permission while the app's own switch for notifications is off. */
export function PermissionCard() {
  const [standing, setStanding] = useState<Standing>();
  useOnFocus(() => void readStanding().then(setStanding));
  if (!standing || standing.isOn) return null;

  const handleRequestNotificationPermission = () =>
    requestNotificationPermission().then(
      (isGranted) => {
        setStanding({ isOn: isGranted, isDenied: !isGranted });
        showToast(
          isGranted
            ? { kind: 'success', title: '通知权限已开启' }
            : { kind: 'info', title: '通知权限被拒绝' },
        );
      },
      (error: unknown) => {
        console.error('Request notification permission error:', error);
        showToast({ kind: 'error', title: '请求通知权限失败' });
      },
    );

  const { isDenied } = standing;
  return (
    <Section title="通知设置" icon="bell">
      <View style={styles.row}>
        <Text variant="small" color={colors.textSecondary} style={styles.status}>
          通知权限：
          <Text variant="badge" color={hues[isDenied ? 'danger' : 'warning'].strong}>
            {isDenied ? '已拒绝' : '未开启'}
          </Text>
        </Text>
        <Button label="开启权限" small onPress={handleRequestNotificationPermission} />
        {isDenied && <Button label="去设置" small kind="soft" onPress={handleOpenNotificationSettings} />}
      </View>
    </Section>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: space.s, paddingBottom: space.s },
  status: { flexGrow: 1 },
});
