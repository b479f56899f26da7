import { useEffect, useEffectEvent, useImperativeHandle, useRef } from 'react';
import { View } from 'react-native';

import { canvasIntoCache } from '../web/canvasFile.web';
import type { CameraPreviewProps, Lens } from './types';

/** Preferred size; the browser uses the nearest one that the camera supports. */
const WANTED = { width: 1600, height: 1200 };
const FILLING = { position: 'absolute', width: '100%', height: '100%', objectFit: 'cover' } as const;

/** Shows the camera's picture in the video element until the returned function is called. */
function film(video: HTMLVideoElement, lens: Lens, onSettled: () => void): () => void {
  let isStopped = false;
  let stream: MediaStream | undefined;
  const release = () => stream?.getTracks().forEach((track) => track.stop());
  const start = async () => {
    const facingMode = lens === 'front' ? 'user' : 'environment';
    stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode, ...WANTED } });
    if (isStopped) return release();
    video.srcObject = stream;
    await video.play();
  };
  void start()
    .catch((error: unknown) => isStopped || console.warn('[Camera] could not be started:', error))
    .then(() => isStopped || onSettled());
  return () => {
    isStopped = true;
    release();
    video.srcObject = null;
  };
}

async function stillOf(video: HTMLVideoElement | null, quality: number): Promise<string | null> {
  if (!video?.videoWidth) return null;
  const canvas = Object.assign(document.createElement('canvas'), {
    width: video.videoWidth,
    height: video.videoHeight,
  });
  canvas.getContext('2d')!.drawImage(video, 0, 0);
  return canvasIntoCache(canvas, 'jpg', quality);
}

export function CameraPreview({ ref, lens, onReady, style }: CameraPreviewProps) {
  const video = useRef<HTMLVideoElement>(null);
  useImperativeHandle(ref, () => ({ takePicture: (quality) => stillOf(video.current, quality) }));
  const ready = useEffectEvent(onReady);
  useEffect(() => film(video.current!, lens, () => ready()), [lens]);
  return (
    <View style={style}>
      <video ref={video} muted playsInline style={FILLING} />
    </View>
  );
}
