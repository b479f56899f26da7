import { useEffect, useState } from 'react';
import { Dimensions, StyleSheet, View } from 'react-native';

import { Text } from '@/ui/basics/Text';

import { startWatermark, WATERMARK_DEFAULT, watermarkColor } from './watermark';

/** Enough rows for the tallest phone at the smallest gap. */
const ROWS = 16;

/** Shows the user's name across all screens if the administrator wants that. Touches pass through it. */
export function GlobalWatermark() {
  const [config, setConfig] = useState(WATERMARK_DEFAULT);
  const [text, setText] = useState('');
  const [{ width, height }] = useState(() => Dimensions.get('window'));

  useEffect(
    () =>
      startWatermark((nextText, nextConfig) => {
        setText(nextText);
        setConfig(nextConfig);
      }),
    [],
  );

  if (!text) return null;
  const { fontSize, rotate, gapX, gapY } = config;
  const copy = (
    <Text
      numberOfLines={1}
      maxFontSizeMultiplier={1}
      color={watermarkColor(config)}
      style={[styles.copy, { fontSize, lineHeight: fontSize * LINE }]}
    >
      {text}
    </Text>
  );
  return (
    <View style={[StyleSheet.absoluteFill, styles.layer]} pointerEvents="none" aria-hidden testID="watermark">
      {Array.from({ length: ROWS }, (_, row) => (
        <View
          key={row}
          style={[
            styles.row,
            {
              width,
              gap: width * 0.4,
              marginTop: row === 0 ? -height * 0.32 : gapY,
              paddingLeft: row % 2 === 0 ? 0 : gapX / 3,
              transform: [{ rotate: `${rotate}deg` }],
            },
          ]}
        >
          {copy}
          {copy}
        </View>
      ))}
    </View>
  );
}

const LINE = 1.4;

const styles = StyleSheet.create({
  layer: { overflow: 'hidden', alignItems: 'center' },
  row: { flexDirection: 'row' },
  copy: { flexShrink: 0, fontWeight: '600', letterSpacing: 1 },
});
