import type { View } from 'react-native';
import { captureRef } from 'react-native-view-shot';

import type { ViewImageOptions } from './types';

/**
 * Draws a mounted view into a new file of the cache folder, at its size in device pixels. It may be covered, lie off
 * the screen or be larger than it; give it `collapsable={false}`, and wait until its pictures have loaded.
 */
export const captureView = (view: View, { format, quality = 1 }: ViewImageOptions): Promise<string> =>
  captureRef(view, { format, quality, result: 'tmpfile' });
