import { useState } from 'react';
import { ActivityIndicator, Image, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { Text } from '../basics/Text';
import { colors } from '../basics/theme';
import { useShownAddress } from './useShownAddress';

type SmartImageProps = {
  /** Empty while the address isn't known yet. */
  uri: string;
  style?: StyleProp<ViewStyle>;
  contentFit?: 'cover' | 'contain';
  spinnerColor?: string;
  /** Set when the image is on a dark background. */
  dark?: boolean;
};

/** Image that shows a spinner while loading and a message when it fails. */
export function SmartImage({
  uri,
  style,
  contentFit = 'cover',
  spinnerColor = colors.disabled,
  dark,
}: SmartImageProps) {
  const [state, setState] = useState<'loading' | 'failed' | 'shown'>('loading');
  const address = useShownAddress(uri);
  const failed = uri !== '' && (address === null || state === 'failed');
  const waits = !failed && (!address || state === 'loading');
  const background = !dark && styles.background;
  return (
    <View style={[style, styles.frame, !uri && background]}>
      {!!uri && !!address && (
        <Image
          source={{ uri: address }}
          resizeMode={contentFit}
          resizeMethod="resize"
          onLoadStart={() => setState('loading')}
          onLoad={() => setState('shown')}
          onError={() => setState('failed')}
          style={styles.image}
        />
      )}
      {(waits || failed) && (
        <View style={[styles.layer, background]} pointerEvents="none">
          {failed ? (
            <Text variant="caption" color={dark ? colors.onStrong : colors.textMuted}>
              加载失败
            </Text>
          ) : (
            <ActivityIndicator size="small" color={spinnerColor} />
          )}
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { overflow: 'hidden' },
  image: { width: '100%', height: '100%' },
  layer: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  background: { backgroundColor: colors.page },
});
