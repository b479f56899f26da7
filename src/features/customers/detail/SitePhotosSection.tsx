import { StyleSheet, View } from 'react-native';

import { Badge, Button, colors, Loading, PhotoStrip, Section, space, Text } from '@/ui';

import type { SitePhoto } from './sitePhotos';

type SitePhotosSectionProps = {
  /** Null until the customer was loaded. */
  photos: readonly SitePhoto[] | null;
  onAdd: () => Promise<void>;
  onOpen: (photo: SitePhoto) => void;
  onHold: (photo: SitePhoto) => void;
};

export function SitePhotosSection({ photos, onAdd, onOpen, onHold }: SitePhotosSectionProps) {
  return (
    <Section
      title="现场照片"
      icon="images"
      right={
        <View style={styles.right}>
          <View>{photos && <Badge label={`${photos.length}张`} />}</View>
          <Button label="添加" icon="plus" kind="soft" small onPress={onAdd} />
        </View>
      }
    >
      <View style={styles.content}>
        {!photos && <Loading size="small" text="" />}
        {photos?.length === 0 && (
          <Text variant="small" color={colors.textMuted}>
            暂无现场照片，点击右上角添加
          </Text>
        )}
        {photos && photos.length > 0 && <PhotoStrip photos={photos} onOpen={onOpen} onLongPress={onHold} />}
      </View>
    </Section>
  );
}

const styles = StyleSheet.create({
  right: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  content: { paddingVertical: space.s },
});
