import { StyleSheet } from 'react-native';

import { useSafeRouter } from '@/core/navigation/safeRouter';
import {
  getAutoShare,
  getCameraAutoOpen,
  getWatermarkSettings,
  type PhotoWatermarkSettings,
  setAutoShare,
  setCameraAutoOpen,
  setWatermarkSettings,
} from '@/features/photos';
import { colors, Row, Section, space, SwitchRow, Text } from '@/ui';

import type { SwitchStore } from './StoredSwitch';
import { useBackendAccess } from './useBackendAccess';
import { useStoredSwitch } from './useStoredSwitch';

const watermarkField = (field: keyof PhotoWatermarkSettings): SwitchStore => ({
  read: async () => Boolean((await getWatermarkSettings())[field]),
  write: async (isOn) => setWatermarkSettings({ ...(await getWatermarkSettings()), [field]: isOn }),
});

export function PhotoSection({ isNetwork }: { isNetwork: boolean }) {
  const router = useSafeRouter();
  const cameraAtStart = useStoredSwitch({ read: getCameraAutoOpen, write: setCameraAutoOpen }, false);
  const share = useStoredSwitch({ read: getAutoShare, write: setAutoShare }, false);
  const watermark = useStoredSwitch(watermarkField('enabled'));
  const address = useStoredSwitch(watermarkField('address'));
  const time = useStoredSwitch(watermarkField('time'));
  const region = useStoredSwitch(watermarkField('region'));
  const backendAccess = useBackendAccess();
  return (
    <Section title="现场拍照设置" icon="camera" collapsible>
      <SwitchRow title="APP启动直接跳转拍照页面" hint="开启后APP启动优先进入拍照页面" {...cameraAtStart} />
      <SwitchRow
        title="拍照完成后自动弹出系统分享面板"
        hint="开启后拍照完成自动唤起系统分享面板"
        {...share}
      />
      <Row
        label="拍照记录"
        hint="查看拍照记录、绑定客户或新建客户"
        onPress={() => router.push('/photo-records')}
      />
      <Text variant="badge" color={colors.textSecondary} role="heading" style={styles.heading}>
        照片水印设置
      </Text>
      <SwitchRow title="启用照片水印" hint="拍照时在照片上叠加水印信息" {...watermark}>
        <SwitchRow title="显示地址" hint="水印中显示详细地址" {...address} />
        <SwitchRow title="显示时间" hint="水印中显示拍摄时间" {...time} />
        <SwitchRow title="显示所属地区" hint="水印中显示所属地区信息" {...region} />
      </SwitchRow>
      {isNetwork && backendAccess && <SwitchRow title="允许普通用户登录管理后台" {...backendAccess} />}
    </Section>
  );
}

const styles = StyleSheet.create({
  heading: { marginTop: space.xs, paddingTop: space.m, borderTopWidth: 1, borderTopColor: colors.border },
});
