import { useEffect, useEffectEvent } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';

import { convertToLocalTimeStr } from '@/core/lib/dateText';
import { goCustomerList } from '@/core/navigation/customerListRoute';
import { useSafeRouter, useSafeSearchParams } from '@/core/navigation/safeRouter';
import {
  colors,
  hues,
  Icon,
  type IconName,
  ListCard,
  radius,
  SaveBar,
  Screen,
  ScreenHeader,
  space,
  Text,
  useAlert,
  ZoomableImage,
} from '@/ui';

import { getAutoShare } from '../photoSwitches';
import { formatCoords } from '../photoWatermark';
import { shareDocument } from '../sharing';

/** All values are strings. Without a position, latitude, longitude and address are empty. */
export type PreviewParams = Record<
  'recordId' | 'photoUri' | 'latitude' | 'longitude' | 'address' | 'timestamp',
  string
>;

const SHARE_AFTER_MS = 500;
/** Share of the window's height that leaves the card below visible on small phones. */
const TALLEST_PICTURE = 0.55;

/** Shows the picture just taken, with buttons to share it, continue or open the records. */
export function PhotoPreviewScreen() {
  const { photoUri, latitude, longitude, address, timestamp = '' } = useSafeSearchParams<PreviewParams>();
  const router = useSafeRouter();
  const { showInfo } = useAlert();
  const { height } = useWindowDimensions();

  const handleBackToCustomer = () => void goCustomerList(router);
  const handleContinueCapture = () => router.dismissTo('/camera');
  /**
   * Returns to the records if the camera was opened from there, and otherwise replaces the camera with them.
   */
  const handleDone = () => {
    router.dismissTo('/camera');
    router.dismissTo('/photo-records');
  };
  const handleShare = async () => {
    if (!photoUri) return;
    await shareDocument({ uri: photoUri, type: 'image' }, '分享照片').then(
      (isShared) => isShared || void showInfo('提示', '当前设备不支持分享功能'),
      (error: unknown) => console.warn('[photo-preview] Share error:', error),
    );
  };
  const checkAutoShare = useEffectEvent(async () => {
    if (await getAutoShare()) await handleShare();
  });
  useEffect(() => {
    const timer = setTimeout(() => void checkAutoShare(), SHARE_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);

  return (
    <Screen>
      <ScreenHeader title="照片预览" onBack={handleBackToCustomer} />
      <ScrollView contentContainerStyle={styles.content}>
        <View style={[styles.frame, { maxWidth: height * TALLEST_PICTURE * ASPECT }]}>
          {!!photoUri && <ZoomableImage uri={photoUri} style={StyleSheet.absoluteFill} />}
        </View>
        <ListCard>
          <Fact icon="clock" label="拍摄时间" value={convertToLocalTimeStr(timestamp)} />
          {!!address && <Fact icon="location-dot" label="地址" value={address} />}
          {latitude && longitude ? (
            <Fact
              icon="location-crosshairs"
              label="经纬度"
              value={formatCoords(Number(latitude), Number(longitude))}
            />
          ) : (
            <Fact icon="triangle-exclamation" label="定位" value="未获取到定位信息" warns />
          )}
        </ListCard>
      </ScrollView>
      <SaveBar
        buttons={[
          { label: '分享', onPress: handleShare },
          { label: '继续拍照', kind: 'filled', onPress: handleContinueCapture },
          { label: '查看记录', kind: 'outline', onPress: handleDone },
        ]}
      />
    </Screen>
  );
}

type FactProps = { icon: IconName; label: string; value: string; warns?: boolean };

function Fact({ icon, label, value, warns }: FactProps) {
  return (
    <View style={styles.fact}>
      <Icon name={icon} color={hues[warns ? 'warning' : 'primary'].bright} aligned />
      <Text variant="small" color={warns ? hues.warning.strong : colors.textMuted}>
        {label}
      </Text>
      <Text
        color={warns ? hues.warning.strong : colors.text}
        align="right"
        numberOfLines={2}
        style={styles.value}
      >
        {value}
      </Text>
    </View>
  );
}

const ASPECT = 3 / 4;

const styles = StyleSheet.create({
  content: { gap: space.m, padding: space.l },
  frame: {
    alignSelf: 'center',
    width: '100%',
    aspectRatio: ASPECT,
    overflow: 'hidden',
    borderRadius: radius.card,
    backgroundColor: colors.picture,
  },
  fact: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  value: { flex: 1 },
});
