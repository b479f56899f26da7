import { StyleSheet, View } from 'react-native';

import { resolvePhotoUri } from '@/records/photos';
import { colors, hues, Icon, iconSize, radius, SmartImage, space, Text, Touchable } from '@/ui';

type ThumbnailProps = {
  uri: string;
  /** Says why there is no picture. */
  missingText?: string;
  isBound?: boolean;
  onPress: () => void;
  onLongPress?: () => void;
};

const SIZE = 72;
const BADGE = 20;
const LONG_PRESS_MS = 500;

/** The picture of a photo record in a list. */
export function Thumbnail({ uri, missingText, isBound, onPress, onLongPress }: ThumbnailProps) {
  return (
    <Touchable
      aria-label="查看照片"
      onPress={onPress}
      onLongPress={onLongPress}
      delayLongPress={LONG_PRESS_MS}
      style={styles.frame}
    >
      {uri ? (
        <SmartImage uri={resolvePhotoUri(uri)} style={StyleSheet.absoluteFill} />
      ) : (
        <>
          <Icon name="image" size={iconSize.button} color={colors.disabled} />
          {!!missingText && (
            <Text variant="caption" color={colors.textMuted} align="center" maxFontSizeMultiplier={1}>
              {missingText}
            </Text>
          )}
        </>
      )}
      {isBound && (
        <View style={styles.badge}>
          <Icon name="link" size={BADGE / 2} color={colors.onStrong} />
        </View>
      )}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  frame: {
    width: SIZE,
    height: SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.xs,
    overflow: 'hidden',
    borderRadius: radius.field,
    backgroundColor: colors.page,
  },
  badge: {
    position: 'absolute',
    top: space.xs,
    right: space.xs,
    width: BADGE,
    height: BADGE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: hues.success.bright,
  },
});
