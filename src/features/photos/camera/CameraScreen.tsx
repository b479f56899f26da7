import { useNavigation } from 'expo-router';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { useWatched } from '@/core/lib/Watched';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { CameraPreview } from '@/platform/camera';
import type { Lens, StillCamera } from '@/platform/camera/types';
import { isStorageFull } from '@/platform/shared/storageFull';
import type { PhotoRecord } from '@/records/photos';
import {
  Button,
  colors,
  dim,
  EmptyState,
  IconButton,
  Loading,
  MIN_TOUCH_SIZE,
  radius,
  Screen,
  space,
  Text,
  Touchable,
  useAlert,
  useScreenFocus,
} from '@/ui';

import { FULL_WATERMARK, getWatermarkSettings } from '../photoSwitches';
import { CameraPlace } from './CameraPlace';
import { LocationBadge } from './LocationBadge';
import type { PreviewParams } from './PhotoPreviewScreen';
import { Shutter } from './Shutter';
import { useCameraPermission } from './useCameraPermission';
import { CompositingView, WatermarkPreview } from './watermarks';

const previewParams = (record: PhotoRecord): PreviewParams => ({
  recordId: record.id,
  photoUri: record.photoUri,
  latitude: String(record.latitude ?? ''),
  longitude: String(record.longitude ?? ''),
  address: record.address,
  timestamp: record.timestamp,
});

/**
 * Takes a site photo with place and time in a watermark. If several of these screens are open, only the front
 * one is active.
 */
export function CameraScreen() {
  const router = useSafeRouter();
  const navigation = useNavigation();
  const handleBack = useBackOrCustomerList();
  const { showError } = useAlert();
  const isInFront = useScreenFocus();
  const permission = useCameraPermission(isInFront);

  const [place] = useState(() => new CameraPlace());
  const [shutter] = useState(() => new Shutter(place));
  const { info } = useWatched(place);
  const { isCapturing, pending } = useWatched(shutter);
  const [lens, setLens] = useState<Lens>('back');
  const [settings, setSettings] = useState(FULL_WATERMARK);
  useEffect(() => void getWatermarkSettings().then(setSettings), []);
  useEffect(() => (isInFront ? place.follow() : undefined), [place, isInFront]);

  const toggleFacing = () => setLens(lens === 'back' ? 'front' : 'back');
  const handleTakePicture = (camera: StillCamera) =>
    shutter.takePhoto(camera, settings.enabled).then(
      (record) => {
        if (!record) void showError('拍照失败', '未能获取照片');
        // If the user has left meanwhile, the photo is in the list of records.
        else if (navigation.isFocused()) router.push('/photo-preview', previewParams(record));
      },
      (error: unknown) => {
        console.error('[Camera] 拍照失败:', error);
        void showError('拍照失败', isStorageFull(error) ? '手机存储空间不足，请清理后重拍' : '请重试');
      },
    );

  if (permission.isGranted === null) {
    return (
      <Screen>
        <Loading text="请求相机权限..." />
      </Screen>
    );
  }
  if (!permission.isGranted) {
    return (
      <Screen style={styles.refused}>
        <EmptyState
          icon="camera"
          title="需要相机权限"
          hint="Kelvane需要使用相机拍摄现场照片、上传客户凭证，方便您离线记录工作现场。"
        />
        <Button label="去授权" onPress={permission.ask} />
        <Button label="返回" kind="text" onPress={handleBack} />
      </Screen>
    );
  }
  return (
    <Screen backgroundColor={colors.picture} statusBarStyle="light" safeAreaEdges={[]} style={styles.frame}>
      {pending && <CompositingView image={pending} info={info} settings={settings} />}
      {isInFront && (
        <Viewfinder
          lens={lens}
          isCapturing={isCapturing}
          onBack={handleBack}
          onToggleFacing={toggleFacing}
          onTake={handleTakePicture}
          badge={<LocationBadge place={place} />}
          watermark={settings.enabled ? <WatermarkPreview info={info} /> : null}
        />
      )}
    </Screen>
  );
}

type ViewfinderProps = {
  lens: Lens;
  isCapturing: boolean;
  onBack: () => void;
  onToggleFacing: () => void;
  onTake: (camera: StillCamera) => Promise<void>;
  badge: ReactNode;
  watermark: ReactNode;
};

/** The live picture with its controls. Holds the camera. */
function Viewfinder({
  lens,
  isCapturing,
  onBack,
  onToggleFacing,
  onTake,
  badge,
  watermark,
}: ViewfinderProps) {
  const { top, bottom, left, right } = useSafeAreaInsets();
  const camera = useRef<StillCamera>(null);
  const [isReady, setReady] = useState(false);
  return (
    <View style={styles.viewfinder}>
      <CameraPreview
        ref={camera}
        lens={lens}
        onReady={() => setReady(true)}
        style={StyleSheet.absoluteFill}
      />
      <View style={[styles.top, { marginTop: top, marginLeft: left, marginRight: right }]}>
        <IconButton icon="chevron-left" label="返回" kind="floating" onPress={onBack} />
        <Touchable onPress={onBack} style={styles.skip}>
          <Text variant="emphasis" color={colors.onStrong}>
            跳过
          </Text>
        </Touchable>
      </View>
      {badge}
      <View style={styles.free} />
      {watermark}
      <View style={[styles.bottom, { paddingBottom: bottom + space.l }]}>
        <IconButton
          icon="camera-rotate"
          label="切换镜头"
          kind="floating"
          disabled={isCapturing}
          onPress={onToggleFacing}
        />
        <Touchable
          aria-label="快门"
          aria-busy={isCapturing}
          disabled={!isReady || isCapturing}
          onPress={() => camera.current && onTake(camera.current)}
          style={styles.shutter}
        >
          {isCapturing ? (
            <ActivityIndicator size="large" color={colors.onStrong} />
          ) : (
            <View style={styles.disc} />
          )}
        </Touchable>
        <View style={styles.counterweight} />
      </View>
    </View>
  );
}

const SHUTTER = 76;
const DISC = 60;

const styles = StyleSheet.create({
  refused: { justifyContent: 'center', gap: space.s, padding: space.xl },
  frame: { overflow: 'hidden' },
  viewfinder: { ...StyleSheet.absoluteFill, backgroundColor: colors.picture },
  top: { flexDirection: 'row', justifyContent: 'space-between', padding: space.m },
  skip: {
    minHeight: MIN_TOUCH_SIZE,
    justifyContent: 'center',
    paddingHorizontal: space.l,
    borderRadius: radius.pill,
    backgroundColor: dim.dialog,
  },
  free: { flex: 1 },
  bottom: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-evenly',
    paddingTop: space.l,
    backgroundColor: dim.dialog,
  },
  shutter: {
    width: SHUTTER,
    height: SHUTTER,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 4,
    borderColor: colors.onStrong,
    borderRadius: radius.pill,
  },
  disc: { width: DISC, height: DISC, borderRadius: radius.pill, backgroundColor: colors.onStrong },
  counterweight: { width: MIN_TOUCH_SIZE },
});
