import type { View } from 'react-native';
import { captureRef, releaseCapture } from 'react-native-view-shot';

import { cacheFolder, copyFile } from '../fileSystem';
import { fileNameOf } from '../shared/fileAddress';
import type { ViewImageOptions } from './types';

/**
 * Draws a mounted view into a new file of the cache folder, at its size in device pixels. It may be covered, lie off
 * the screen or be larger than it; give it `collapsable={false}`, and wait until its pictures have loaded.
 */
export async function captureView(view: View, { format, quality = 1 }: ViewImageOptions): Promise<string> {
  const drawn = await captureRef(view, { format, quality, result: 'tmpfile' });
  // The phone has a second cache folder, which is taken when it has more room.
  const file = `${cacheFolder}view-${fileNameOf(drawn)}`;
  try {
    await copyFile(drawn, file);
  } finally {
    releaseCapture(drawn);
  }
  return file;
}
