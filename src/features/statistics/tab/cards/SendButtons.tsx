import { StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { Button, space } from '@/ui';

import type { Sending } from '../Sending';

export function SendButtons({ sending, isExportOff }: { sending: Sending; isExportOff: boolean }) {
  const router = useSafeRouter();
  const { isExporting, isSharing } = useWatched(sending);
  const buttons = [
    !isExportOff && (
      <Button
        key="sheet"
        label="导出数据"
        icon="download"
        kind="outline"
        busy={isExporting}
        onPress={() => sending.handleExport('all')}
      />
    ),
    <Button key="text" label="分享统计" icon="share-nodes" busy={isSharing} onPress={sending.handleShare} />,
    !isExportOff && (
      <Button
        key="picture"
        label="导出为图片"
        icon="image"
        kind="outline"
        onPress={() => void sending.exportAsImage()}
      />
    ),
    <Button
      key="settings"
      label="导出设置"
      icon="gear"
      kind="outline"
      onPress={() => router.push('/export-settings')}
    />,
  ];
  return (
    <View style={styles.buttons}>
      {buttons.map(
        (button) =>
          button && (
            <View key={button.key} style={styles.button}>
              {button}
            </View>
          ),
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m, paddingTop: space.m },
  button: { flexGrow: 1, flexBasis: '40%' },
});
