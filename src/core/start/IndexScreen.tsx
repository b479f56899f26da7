import { useEffect, useEffectEvent, useState } from 'react';
import { Animated, StatusBar, StyleSheet, View } from 'react-native';

import { delay } from '@/core/lib/async';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { nativeMotion } from '@/platform/motion';
import { hideSplash } from '@/platform/splash';
import { fixed } from '@/ui/basics/theme';

import { decideRoute } from './startRoute';

/** Minimum time for the start image, after which it also fades in if it hasn't reported to be loaded. */
const START_IMAGE_MS = 900;
const FADE_MS = 320;

/** The start image is shown once per app start. A user who returns to this screen is only redirected. */
let startImageShown = false;

export function IndexScreen() {
  const [isFirstShowing] = useState(() => !startImageShown);
  const router = useSafeRouter();
  const openRoute = useEffectEvent((route: string) => router.replace(route));

  useEffect(() => {
    let isLeft = false;
    startImageShown = true;
    void Promise.all([decideRoute(), delay(isFirstShowing ? START_IMAGE_MS : 0)]).then(([route]) => {
      if (!isLeft) openRoute(route);
    });
    return () => {
      isLeft = true;
    };
  }, [isFirstShowing]);

  return (
    <View style={styles.background}>
      <StatusBar barStyle="light-content" translucent backgroundColor="transparent" />
      {isFirstShowing && <StartImage />}
    </View>
  );
}

function StartImage() {
  const [opacity] = useState(() => new Animated.Value(0));
  const [isFading, setFading] = useState(false);

  useEffect(() => {
    const latest = setTimeout(() => setFading(true), START_IMAGE_MS);
    return () => clearTimeout(latest);
  }, []);

  useEffect(() => {
    if (!isFading) return;
    Animated.timing(opacity, { toValue: 1, duration: FADE_MS, useNativeDriver: nativeMotion }).start(
      hideSplash,
    );
  }, [isFading, opacity]);

  return (
    <Animated.Image
      source={require('../../../assets/splash-window.png')}
      onLoad={() => setFading(true)}
      resizeMode="stretch"
      style={[styles.image, { opacity }]}
    />
  );
}

const styles = StyleSheet.create({
  background: { flex: 1, backgroundColor: fixed.start },
  image: { ...StyleSheet.absoluteFill, width: '100%', height: '100%' },
});
