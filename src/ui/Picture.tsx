import { useEffect, useState } from 'react';
import { Image, StyleSheet, View, type ImageStyle, type StyleProp } from 'react-native';
import { shownAddress } from '@/platform/fileSystem';
import { Icon } from './Icon';
import { colors, iconSize } from './theme';

export type PictureProps = {
  /** A file of the phone or an address on the network. */
  uri: string;
  /** Read out. */
  label?: string;
  fit?: 'cover' | 'contain';
  style?: StyleProp<ImageStyle>;
};

/** A picture, or a grey sign where there is none to be had. */
export function Picture({ uri, label, fit = 'cover', style }: PictureProps) {
  const [shown, setShown] = useState<{ uri: string; address: string | null }>();

  useEffect(() => {
    let current = true;
    const show = (address: string | null) => current && setShown({ uri, address });
    shownAddress(uri).then(show, () => show(null));
    return () => {
      current = false;
    };
  }, [uri]);

  const address = shown?.uri === uri ? shown.address : undefined;
  if (address) {
    return (
      <Image
        source={{ uri: address }}
        resizeMode={fit}
        // Photos are many times larger than their tiles: decoded at the tile's size they scroll smoothly.
        resizeMethod="resize"
        aria-label={label}
        onError={() => setShown({ uri, address: null })}
        style={style}
      />
    );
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
