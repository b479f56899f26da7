import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { colors, dim, hues, Icon, MIN_TOUCH_SIZE, radius, space, Text, Touchable, useAlert } from '@/ui';

import { formatCoords } from '../photoWatermark';
import type { CameraPlace } from './CameraPlace';

/** Shows the camera's position, with a button to locate it again. */
export function LocationBadge({ place }: { place: CameraPlace }) {
  const { status, location, isPermitted } = useWatched(place);
  const { showWarning } = useAlert();
  if (status === 'idle') return null;
  if (status === 'loading') {
    return (
      <View style={styles.badge}>
        <ActivityIndicator size="small" color={colors.onStrong} />
        <Text variant="small" color={colors.onStrong}>
          定位中...
        </Text>
      </View>
    );
  }
  if (location) {
    return (
      <View style={styles.badge}>
        <Icon name="location-dot" color={hues.success.bright} />
        <Text variant="small" color={colors.onStrong} numberOfLines={2} style={styles.place}>
          {location.address || location.region || formatCoords(location.latitude, location.longitude)}
        </Text>
        <BadgeButton label="更新地址" onPress={place.handleRetryLocation} />
      </View>
    );
  }
  const askPermission = async () => {
    if (await place.handleRequestLocationPermission()) return;
    void showWarning('权限未授权', '定位权限未开启，请在系统设置中开启后重试');
  };
  const retry = isPermitted ? place.handleRetryLocation : askPermission;
  return (
    <View style={styles.badge}>
      <Icon name="triangle-exclamation" color={hues.warning.bright} />
      <Touchable onPress={retry} style={styles.touch}>
        <Text variant="small" color={colors.onStrong} style={styles.underlined}>
          定位失败
        </Text>
      </Touchable>
      <BadgeButton label={isPermitted ? '重新定位' : '开启定位'} onPress={retry} />
    </View>
  );
}

function BadgeButton({ label, onPress }: { label: string; onPress: () => unknown }) {
  return (
    <Touchable onPress={onPress} style={styles.touch}>
      <Text variant="badge" color={colors.onStrong} style={styles.button}>
        {label}
      </Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  badge: {
    alignSelf: 'center',
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    maxWidth: '92%',
    minHeight: MIN_TOUCH_SIZE + space.xs,
    paddingHorizontal: space.m,
    borderRadius: radius.sheet,
    backgroundColor: dim.dialog,
  },
  place: { flexShrink: 1 },
  touch: { minHeight: MIN_TOUCH_SIZE, justifyContent: 'center' },
  underlined: { textDecorationLine: 'underline' },
  button: {
    paddingHorizontal: space.m,
    paddingVertical: space.xs,
    borderRadius: radius.pill,
    backgroundColor: hues.primary.strong,
  },
});
