import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Text } from '../basics/Text';
import { colors, dim, radius, space } from '../basics/theme';
import { useBottomInset } from '../basics/useBottomInset';
import { IconButton } from '../controls/Button';
import { ViewerBar, ViewerFrame } from './ViewerFrame';
import { ZoomableImage } from './ZoomableImage';

type PhotoZoomModalProps = { visible: boolean; uri: string; onClose: () => void };

/** Full-screen view of a single photo, with zoom. */
export function PhotoZoomModal({ visible, ...props }: PhotoZoomModalProps) {
  return visible ? <ZoomViewer {...props} /> : null;
}

function ZoomViewer({ uri, onClose }: Omit<PhotoZoomModalProps, 'visible'>) {
  const [zoomed, setZoomed] = useState(false);
  const bottom = useBottomInset();
  return (
    <ViewerFrame onClose={onClose}>
      {!!uri && <ZoomableImage uri={uri} onZoomChange={setZoomed} style={StyleSheet.absoluteFill} />}
      <ViewerBar>
        <View />
        <IconButton icon="xmark" label="关闭" kind="floating" onPress={onClose} />
      </ViewerBar>
      <View style={[styles.foot, { bottom: bottom + space.l }]} pointerEvents="none">
        <Text variant="small" color={colors.onStrong} style={styles.hint}>
          {zoomed ? '双击还原 · 双指可继续缩放' : '双指捏合放大 · 双击还原'}
        </Text>
      </View>
    </ViewerFrame>
  );
}

const styles = StyleSheet.create({
  foot: { position: 'absolute', left: 0, right: 0, alignItems: 'center' },
  hint: {
    paddingHorizontal: space.m,
    paddingVertical: space.s,
    borderRadius: radius.pill,
    overflow: 'hidden',
    backgroundColor: dim.dialog,
  },
});
