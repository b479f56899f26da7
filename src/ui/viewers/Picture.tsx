import { useState } from 'react';
import { Image, type ImageStyle, type StyleProp, StyleSheet, View } from 'react-native';

import { Icon } from '../basics/Icon';
import { colors, iconSize } from '../basics/theme';
import { useShownAddress } from './useShownAddress';

type PictureProps = {
  /** A file of the phone or an address on the network. */
  uri: string;
  /** Shown when the picture can't be loaded. */
  fallback?: string;
  /** Label for screen readers. */
  label?: string;
  fit?: 'cover' | 'contain';
  style?: StyleProp<ImageStyle>;
};

/** Picture that shows a grey icon when it can't be loaded. */
export function Picture({ uri, fallback, label, fit = 'cover', style }: PictureProps) {
  const [failed, setFailed] = useState('');
  const shown = useShownAddress(uri);
  const address = failed === uri ? null : shown;
  if (address) {
    return (
      <Image
        source={{ uri: address }}
        resizeMode={fit}
        // Photos are many times larger than their tiles: decoded at the tile's size they scroll smoothly.
        resizeMethod="resize"
        aria-label={label}
        onError={() => setFailed(uri)}
        style={style}
      />
    );
  }
  if (address === null && fallback && fallback !== uri) {
    return <Picture uri={fallback} label={label} fit={fit} style={style} />;
  }
  return (
    <View style={[style as object, styles.missing]} aria-label={label}>
      {address === null && <Icon name="image" size={iconSize.tab} color={colors.disabled} />}
    </View>
  );
}

const styles = StyleSheet.create({
  missing: { alignItems: 'center', justifyContent: 'center', backgroundColor: colors.page },
});
