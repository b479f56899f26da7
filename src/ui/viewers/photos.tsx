import { ActivityIndicator, FlatList, StyleSheet, View } from 'react-native';

import { Icon } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, iconSize, MIN_TOUCH_SIZE, radius, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { Picture } from './Picture';

export type Photo = {
  uri: string;
  /** Shown when the photo itself can't be loaded. */
  fallback?: string;
  caption?: string;
};

export type PhotoGridProps = {
  photos: readonly Photo[];
  /** Without it there is no tile to add one. */
  onAdd?: () => unknown;
  addLabel?: string;
  /** Shows a spinner while the chosen photos are being added. */
  adding?: boolean;
  onRemove?: (photo: Photo, index: number) => void;
  onOpen?: (photo: Photo, index: number) => void;
  onLongPress?: (photo: Photo, index: number) => void;
  /** Size of the tiles; 100 by default. */
  size?: number;
};

const TILE = 100;

/** Returns short, unique keys: the same picture may occur twice, and an address can contain a whole picture. */
function keysOf(photos: readonly Photo[]): string[] {
  const counts = new Map<string, number>();
  return photos.map(({ uri }) => {
    const name = `${uri.length} ${uri.slice(-24)}`;
    const count = counts.get(name) ?? 0;
    counts.set(name, count + 1);
    return `${name} ${count}`;
  });
}

/** The photos of a form. */
export function PhotoGrid({
  photos,
  onAdd,
  addLabel = '添加照片',
  adding,
  onRemove,
  onOpen,
  onLongPress,
  size = TILE,
}: PhotoGridProps) {
  const keys = keysOf(photos);
  return (
    <View style={styles.grid}>
      {photos.map((photo, index) => (
        <View key={keys[index]}>
          <PhotoTile
            photo={photo}
            size={size}
            label={`照片${index + 1}`}
            onPress={onOpen && (() => onOpen(photo, index))}
            onLongPress={onLongPress && (() => onLongPress(photo, index))}
          />
          {onRemove && (
            <Touchable
              onPress={() => onRemove(photo, index)}
              repeat
              aria-label={`删除照片${index + 1}`}
              style={styles.remove}
            >
              <View style={styles.cross}>
                <Icon name="xmark" size={12} color={colors.onStrong} />
              </View>
            </Touchable>
          )}
        </View>
      ))}
      {onAdd && (
        <Touchable
          onPress={onAdd}
          aria-label={addLabel}
          style={[styles.tile, styles.add, { width: size, height: size }]}
        >
          {adding ? (
            <ActivityIndicator color={hues.primary.bright} />
          ) : (
            <Icon name="camera" size={iconSize.tab} color={colors.textMuted} />
          )}
          <Text variant="small" color={colors.textMuted} align="center">
            {addLabel}
          </Text>
        </Touchable>
      )}
    </View>
  );
}

type PhotoStripProps<One extends Photo> = {
  photos: readonly One[];
  onOpen?: (photo: One) => void;
  onLongPress?: (photo: One) => void;
};

/** Photos in one line that moves sideways, each with its caption. */
export function PhotoStrip<One extends Photo>({ photos, onOpen, onLongPress }: PhotoStripProps<One>) {
  const keys = keysOf(photos);
  return (
    <FlatList
      horizontal
      data={photos}
      keyExtractor={(_, index) => keys[index]!}
      showsHorizontalScrollIndicator={false}
      contentContainerStyle={styles.strip}
      renderItem={({ item, index }) => (
        <View style={{ width: TILE }}>
          <PhotoTile
            photo={item}
            size={TILE}
            label={item.caption ?? `照片${index + 1}`}
            onPress={onOpen && (() => onOpen(item))}
            onLongPress={onLongPress && (() => onLongPress(item))}
          />
          {!!item.caption && (
            <Text variant="caption" color={colors.textMuted} numberOfLines={2} style={styles.caption}>
              {item.caption}
            </Text>
          )}
        </View>
      )}
    />
  );
}

type PhotoTileProps = {
  photo: Photo;
  size: number;
  label: string;
  onPress?: () => void;
  onLongPress?: () => void;
};

function PhotoTile({ photo, size, label, onPress, onLongPress }: PhotoTileProps) {
  return (
    <Touchable
      onPress={onPress}
      onLongPress={onLongPress}
      disabled={!onPress}
      role="img"
      aria-label={label}
      style={styles.tile}
    >
      <Picture uri={photo.uri} fallback={photo.fallback} style={{ width: size, height: size }} />
    </Touchable>
  );
}

const CROSS = 24;
/** The cross sticks out of the tile's corner by this much. */
const OUT = 6;

const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m },
  tile: { borderRadius: radius.field, overflow: 'hidden' },
  add: {
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    padding: space.s,
    borderWidth: 1,
    borderStyle: 'dashed',
    borderColor: colors.disabled,
    backgroundColor: colors.pressed,
  },
  remove: {
    position: 'absolute',
    top: -OUT - (MIN_TOUCH_SIZE - CROSS) / 2,
    right: -OUT - (MIN_TOUCH_SIZE - CROSS) / 2,
    width: MIN_TOUCH_SIZE,
    height: MIN_TOUCH_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
  },
  cross: {
    width: CROSS,
    height: CROSS,
    borderRadius: CROSS / 2,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: hues.danger.strong,
  },
  strip: { gap: space.m },
  caption: { marginTop: space.xs },
});
