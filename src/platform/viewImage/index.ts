import type { View } from 'react-native';
import { captureRef, releaseCapture } from 'react-native-view-shot';

import { cacheFolder, copyFile } from '../fileSystem';
import { fileNameOf } from '../shared/fileAddress';
import type { ViewImageOptions } from './types';

/**
 * Saves a mounted view as an image in the cache folder, at its size in device pixels. The view may be covered,
 * off the screen or larger than it. It needs `collapsable={false}`, and its pictures must have loaded.
 */
export async function captureView(view: View, { format, quality = 1 }: ViewImageOptions): Promise<string> {
  const drawn = await captureRef(view, { format, quality, result: 'tmpfile' });
  // The image may be in the phone's second cache folder, which is used when it has more space.
  const file = `${cacheFolder}view-${fileNameOf(drawn)}`;
  try {
    await copyFile(drawn, file);
  } finally {
    releaseCapture(drawn);
  }
  return file;
}
