import { useState } from 'react';
import { FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';

import { dim, space } from '../basics/theme';
import { useBottomInset } from '../basics/useBottomInset';
import { IconButton } from '../controls/Button';
import { ViewerBar, ViewerFrame } from './ViewerFrame';
import { ZoomableImage } from './ZoomableImage';

type PhotoPagerProps = {
  photos: readonly { key: string; uri: string }[];
  /** The photo to begin with. */
  index?: number;
  onClose: () => void;
  /** Called after `onClose`. */
  onShare?: (index: number) => void;
};

const LARGEST = 3;
const STEP = 0.5;

/** Full-screen photos that the user can swipe through and zoom. */
export function PhotoPager({ photos, index = 0, onClose, onShare }: PhotoPagerProps) {
  const { width } = useWindowDimensions();
  const [page, setPage] = useState(index);
  const [zoomed, setZoomed] = useState(false);
  /** Scale set with the + and − buttons for the current photo. Unlike pinching, it doesn't disable swiping. */
  const [enlarged, setEnlarged] = useState(1);

  const rest = (offset: number) => {
    const next = Math.round(offset / width);
    if (next === page) return;
    setPage(next);
    setZoomed(false);
    setEnlarged(1);
  };
  return (
    <ViewerFrame onClose={onClose} background={dim.pictureDark}>
      <FlatList
        horizontal
        pagingEnabled
        data={photos}
        keyExtractor={({ key }) => key}
        initialScrollIndex={index}
        getItemLayout={(_, at) => ({ length: width, offset: width * at, index: at })}
        initialNumToRender={1}
        windowSize={3}
        scrollEnabled={!zoomed}
        scrollEventThrottle={16}
        onScroll={({ nativeEvent }) => rest(nativeEvent.contentOffset.x)}
        showsHorizontalScrollIndicator={false}
        extraData={[page, enlarged]}
        renderItem={({ item, index: at }) => (
          <PreviewZoomPage uri={item.uri} active={at === page} scale={enlarged} onZoomChange={setZoomed} />
        )}
      />
      <ViewerBar>
        <IconButton icon="xmark" label="关闭" kind="floating" onPress={onClose} />
        {onShare && photos[page] && (
          <IconButton
            icon="share-nodes"
            label="分享"
            kind="floating"
            onPress={() => {
              onClose();
              onShare(page);
            }}
          />
        )}
      </ViewerBar>
      {photos.length > 0 && <SizeButtons scale={enlarged} onChange={setEnlarged} />}
    </ViewerFrame>
  );
}

type PreviewZoomPageProps = {
  uri: string;
  /** Set for the current photo. Only that one is enlarged and reports its zoom. */
  active: boolean;
  scale: number;
  onZoomChange: (isZoomed: boolean) => void;
};

function PreviewZoomPage({ uri, active, scale, onZoomChange }: PreviewZoomPageProps) {
  const { width, height } = useWindowDimensions();
  return (
    <View style={[styles.page, { width, height }]}>
      <View style={[styles.picture, active && { transform: [{ scale }] }]}>
        <ZoomableImage
          uri={uri}
          onZoomChange={active ? onZoomChange : undefined}
          style={[styles.fill, swipes]}
        />
      </View>
    </View>
  );
}

function SizeButtons({ scale, onChange }: { scale: number; onChange: (scale: number) => void }) {
  const bottom = useBottomInset();
  return (
    <View style={[styles.sizes, { bottom: bottom + space.l }]}>
      <IconButton
        icon="plus"
        label="放大"
        kind="floating"
        disabled={scale >= LARGEST}
        onPress={() => onChange(Math.min(LARGEST, scale + STEP))}
      />
      <IconButton
        icon="minus"
        label="缩小"
        kind="floating"
        disabled={scale <= 1}
        onPress={() => onChange(Math.max(1, scale - STEP))}
      />
    </View>
  );
}

/** In the browser, horizontal drags on an unzoomed picture turn the page. */
const swipes = { touchAction: 'pan-x' } as object;

const styles = StyleSheet.create({
  fill: { flex: 1 },
  page: { justifyContent: 'center' },
  picture: { height: '70%' },
  sizes: { position: 'absolute', right: space.l, gap: space.m },
});
