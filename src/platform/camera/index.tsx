import { CameraView } from 'expo-camera';
import { useImperativeHandle, useRef } from 'react';

import type { CameraPreviewProps } from './types';

export function CameraPreview({ ref, lens, onReady, style }: CameraPreviewProps) {
  const view = useRef<CameraView>(null);
  const hasStarted = useRef(false);
  useImperativeHandle(ref, () => ({
    async takePicture(quality) {
      if (!hasStarted.current) return null;
      const picture = await view.current?.takePictureAsync({ quality, base64: false, skipProcessing: false });
      return picture?.uri || null;
    },
  }));
  const settle = (isStarted: boolean) => {
    hasStarted.current = isStarted;
    onReady();
  };
  return (
    <CameraView
      ref={view}
      facing={lens}
      onCameraReady={() => settle(true)}
      onMountError={({ message }) => {
        console.warn('[Camera] could not be started:', message);
        settle(false);
      }}
      style={style}
    />
  );
}
