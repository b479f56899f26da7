import { useEffect, useRef } from 'react';
import { Image, PixelRatio, StyleSheet, Text as PlainText, useWindowDimensions, View } from 'react-native';

import { systemFont } from '@/platform/fonts';
import { captureView } from '@/platform/viewImage';
import { colors, dim, Icon, radius, space, Text } from '@/ui';
import { useShownAddress } from '@/ui/viewers/useShownAddress';

import type { PhotoWatermarkSettings } from '../photoSwitches';
import type { WatermarkInfo } from '../photoWatermark';
import type { PendingImage } from './Shutter';

/** Sizes are pixels of the stored picture, whose size is the same on every phone. */
const ROWS = [
  { field: 'region', label: '所属地区', icon: 'map-pin', sizes: [26, 30, 34], weight: '600', lines: 1 },
  { field: 'address', label: '详细地址', icon: 'location-dot', sizes: [22, 26, 30], weight: '500', lines: 2 },
  { field: 'time', label: '时间', icon: 'clock', sizes: [24, 24, 28], weight: '500', lines: 1 },
] as const;

const QUALITY = 0.75;

/** Converts the sizes, since the view is captured in the phone's physical pixels. */
function burntStyles() {
  const pixels = (count: number) => count / PixelRatio.get();
  const lineHeight = pixels(44);
  const size = { width: pixels(1080), height: pixels(1440) };
  return {
    pixels,
    picture: { position: 'absolute', top: 0, left: 0, ...size, justifyContent: 'flex-end' },
    band: {
      paddingHorizontal: pixels(40),
      paddingVertical: pixels(36),
      backgroundColor: 'rgba(0, 0, 0, 0.15)',
    },
    row: { flexDirection: 'row', alignItems: 'flex-start' },
    spaced: { marginBottom: pixels(16) },
    icon: { height: lineHeight, marginRight: pixels(12), justifyContent: 'center' },
    text: {
      ...systemFont,
      lineHeight,
      textShadowColor: 'rgba(0, 0, 0, 0.8)',
      textShadowRadius: pixels(4),
      textShadowOffset: { width: pixels(2), height: pixels(2) },
    },
    label: { fontWeight: '500', color: 'rgba(255, 255, 255, 0.65)' },
    value: { flex: 1, color: colors.onStrong },
  } as const;
}

type CompositingViewProps = { image: PendingImage; info: WatermarkInfo; settings: PhotoWatermarkSettings };

/** The picture as it will be stored. It is rendered below the live camera, where it can't be seen. */
export function CompositingView({ image: { uri, onLoad, onError }, info, settings }: CompositingViewProps) {
  const view = useRef<View>(null);
  const address = useShownAddress(uri);
  useEffect(() => {
    if (address === null) onError();
  }, [address, onError]);

  const capture = async () => {
    if (!view.current) throw new Error('相机已关闭');
    return captureView(view.current, { format: 'jpg', quality: QUALITY });
  };
  const rows = ROWS.filter(({ field }) => settings[field] && info[field]);
  const burnt = burntStyles();
  return (
    <View ref={view} collapsable={false} pointerEvents="none" aria-hidden style={burnt.picture}>
      {!!address && (
        <Image
          source={{ uri: address }}
          resizeMode="cover"
          fadeDuration={0}
          onLoad={() => onLoad(capture)}
          onError={onError}
          style={StyleSheet.absoluteFill}
        />
      )}
      <View style={burnt.band}>
        {rows.map(({ field, label, icon, sizes, weight, lines }) => {
          const [iconSize, labelSize, valueSize] = sizes.map(burnt.pixels);
          return (
            <View key={field} style={[burnt.row, field !== 'time' && burnt.spaced]}>
              <View style={burnt.icon}>
                <Icon name={icon} size={iconSize} color="rgba(255, 255, 255, 0.85)" />
              </View>
              <PlainText allowFontScaling={false} style={[burnt.text, burnt.label, { fontSize: labelSize }]}>
                {`${label}: `}
              </PlainText>
              <PlainText
                allowFontScaling={false}
                numberOfLines={lines}
                style={[burnt.text, burnt.value, { fontSize: valueSize, fontWeight: weight }]}
              >
                {info[field]}
              </PlainText>
            </View>
          );
        })}
      </View>
    </View>
  );
}

/** Shown over the live picture. Contains everything known, including rows that are switched off. */
export function WatermarkPreview({ info }: { info: WatermarkInfo }) {
  const { width, height } = useWindowDimensions();
  const isWide = width > height;
  const rows = ROWS.filter(({ field }) => info[field]);
  if (rows.length === 0) return null;
  return (
    <View style={[styles.preview, isWide && styles.low]} pointerEvents="none">
      {rows.map(({ field, label }) => (
        <Text
          key={field}
          variant={isWide ? 'caption' : 'body'}
          color={colors.onStrong}
          numberOfLines={field === 'address' ? 3 : isWide ? 1 : 2}
        >
          {`${label}: ${info[field]}`}
        </Text>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  preview: {
    alignSelf: 'flex-start',
    gap: space.xs,
    marginHorizontal: space.l,
    marginBottom: space.l,
    padding: space.m,
    borderRadius: radius.card,
    backgroundColor: dim.busy,
  },
  low: { gap: 0, marginBottom: space.xs, padding: space.s },
});
