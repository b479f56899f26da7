import { useEffect, useState } from 'react';
import {
  Animated,
  type GestureResponderEvent,
  Image,
  type ImageResizeMode,
  type ImageStyle,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';

import { nativeMotion } from '@/platform/motion';

import { noScrolling } from '../basics/dragProps';
import { useShownAddress } from './useShownAddress';
import { type Finger, type Transform, Zoom } from './Zoom';

type ZoomableImageProps = {
  uri: string;
  style?: StyleProp<ViewStyle>;
  imageStyle?: StyleProp<ImageStyle>;
  resizeMode?: ImageResizeMode;
  minScale?: number;
  maxScale?: number;
  /** Called when the picture is zoomed or back at its normal size. Passing a new function resets the zoom. */
  onZoomChange?: (zoomed: boolean) => void;
  /** Called after a double tap, with whether it zoomed in. */
  onDoubleTap?: (zoomedIn: boolean) => void;
};

const SETTLE_MS = 160;
/**
 * Android decodes a picture at the size of its view. The view is therefore larger and scaled down, which keeps
 * the picture sharp when zoomed.
 */
const DETAIL = 2.5;

/** Creates animated values: they change without re-rendering, which keeps up with the fingers. */
function createMotion() {
  const values = { scale: new Animated.Value(1), x: new Animated.Value(0), y: new Animated.Value(0) };
  const names = ['scale', 'x', 'y'] as const;
  const draw = (transform: Transform, smoothly: boolean) => {
    if (!smoothly) return names.forEach((name) => values[name].setValue(transform[name]));
    const settling = { duration: SETTLE_MS, useNativeDriver: nativeMotion };
    const moves = names.map((name) =>
      Animated.timing(values[name], { ...settling, toValue: transform[name] }),
    );
    Animated.parallel(moves).start();
  };
  const transform = [{ translateX: values.x }, { translateY: values.y }, { scale: values.scale }];
  return { zoom: new Zoom(draw), transform };
}

const touchesOf = ({ nativeEvent }: GestureResponderEvent) => nativeEvent.touches;
/** Tells whether a press comes from a mouse, whose clicks trigger no touch events. */
const isMouse = ({ pointerType }: { pointerType: string }) => pointerType === 'mouse';

/** A picture to be pinched, dragged and tapped twice. */
export function ZoomableImage({
  uri,
  style,
  imageStyle,
  resizeMode = 'contain',
  minScale = 1,
  maxScale = 5,
  onZoomChange,
  onDoubleTap,
}: ZoomableImageProps) {
  const [{ zoom, transform }] = useState(createMotion);
  const address = useShownAddress(uri);

  useEffect(
    () => zoom.start({ minScale, maxScale, onZoomChange }),
    [zoom, uri, minScale, maxScale, onZoomChange],
  );

  const endTouch = (fingersLeft: number, finger?: Finger) => {
    const zoomedIn = zoom.touchEnd(fingersLeft, finger, Date.now());
    if (zoomedIn !== null) onDoubleTap?.(zoomedIn);
  };
  return (
    <View
      style={[styles.frame, style]}
      onLayout={({ nativeEvent: { layout } }) => zoom.layout(layout.width, layout.height)}
      onTouchStart={(event) => zoom.touchStart(touchesOf(event))}
      onTouchEnd={(event) => endTouch(touchesOf(event).length, event.nativeEvent.changedTouches[0])}
      onPointerDown={({ nativeEvent }) => isMouse(nativeEvent) && zoom.touchStart([nativeEvent])}
      onPointerUp={({ nativeEvent }) => isMouse(nativeEvent) && endTouch(0, nativeEvent)}
      onMoveShouldSetResponder={(event) => zoom.wants(touchesOf(event).length)}
      onResponderTerminationRequest={() => false}
      onResponderGrant={(event) => {
        zoom.grab(touchesOf(event));
        // Keeps the platform's own scrolling from starting.
        return true;
      }}
      onResponderMove={(event) => zoom.move(touchesOf(event))}
      onResponderRelease={() => zoom.release()}
      onResponderTerminate={() => zoom.release()}
    >
      <Animated.View style={[styles.layer, { transform }]}>
        {!!address && (
          <Image
            source={{ uri: address }}
            resizeMode={resizeMode}
            resizeMethod="resize"
            style={[styles.image, imageStyle]}
          />
        )}
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { overflow: 'hidden', ...noScrolling },
  layer: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  image: {
    width: `${DETAIL * 100}%`,
    height: `${DETAIL * 100}%`,
    transform: [{ scale: 1 / DETAIL }],
  },
});
