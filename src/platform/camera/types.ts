import type { Ref } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export type Lens = 'back' | 'front';

export interface StillCamera {
  /** Saves a JPEG in the cache folder, with a quality from 0 to 1. Returns null if there is no picture. */
  takePicture(quality: number): Promise<string | null>;
}

/** The camera is in use as long as its preview is mounted. Request the permission first. */
export interface CameraPreviewProps {
  ref?: Ref<StillCamera>;
  lens: Lens;
  /**
   * Called when the camera has started or turned out to be missing. From then on, `takePicture` may be called.
   */
  onReady: () => void;
  style?: StyleProp<ViewStyle>;
}
