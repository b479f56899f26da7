import { StyleSheet, View } from 'react-native';

import { loginRouteForMode } from '@/core/guards/signOut';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { getAppModeOr } from '@/core/session/connectionMode';
import { useAuth } from '@/features/accounts/views';
import { Button, colors, space, Text, useAlert } from '@/ui';

import { clearLocalData } from './clearLocalData';

const FIRST_QUESTION =
  '此操作将清除全部本地业务数据：正式客户、线索客户、两者的跟进记录、拜访与通话记录、油费与开车记录、预约提醒等，清除后需重新登录。照片、附件和备份文件不会清除，仍留在手机上。\n\n账号登录状态与 API 密钥会保留。确定要继续吗？';
const LAST_QUESTION = '【警告】最后确认：您确定要删除所有本地数据吗？此操作不可恢复！';

export function ClearDataBlock() {
  const router = useSafeRouter();
  const alert = useAlert();
  const { logout } = useAuth();

  const handleClearLocalData = async () => {
    if (!(await alert.showConfirm('清除本地数据', FIRST_QUESTION, { danger: true }))) return;
    if (!(await alert.showConfirm('二次确认', LAST_QUESTION, { danger: true }))) return;
    try {
      await clearLocalData();
      await logout();
      await alert.showSuccess('成功', '本地数据已清除，即将返回登录页');
      router.replace(loginRouteForMode(await getAppModeOr('network')));
    } catch (error) {
      console.error('Clear data error:', error);
      void alert.showError('错误', '清除数据失败，请重试');
    }
  };

  return (
    <View style={styles.block}>
      <Button label="清除本地数据" tone="danger" icon="trash-can" onPress={handleClearLocalData} />
      <Text variant="small" color={colors.textMuted} align="center">
        清除所有本地数据并返回登录页（换设备时可用）
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({ block: { gap: space.s, marginTop: space.l } });
