import type { Ref } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export type Lens = 'back' | 'front';

export interface StillCamera {
  /** Writes a JPEG of this quality, from 0 to 1, into the cache folder; null when there is no picture to be had. */
  takePicture(quality: number): Promise<string | null>;
}

/** The camera is held for as long as its preview is mounted. Ask for the permission first. */
export interface CameraPreviewProps {
  ref?: Ref<StillCamera>;
  lens: Lens;
  /** The camera has started, or has turned out not to be there: from now on `takePicture` answers. */
  onReady: () => void;
  style?: StyleProp<ViewStyle>;
}
