import html2canvas from 'html2canvas';
import type { View } from 'react-native';

import { canvasIntoCache } from '../web/canvasFile.web';
import type { ViewImageOptions } from './types';

/**
 * Returns true for elements that the picture doesn't need. The page is copied before it is drawn, which takes
 * time.
 */
const isAside = (element: Element, view: Element): boolean =>
  document.body.contains(element) && !element.contains(view) && !view.contains(element);

export async function captureView(view: View, { format, quality = 1 }: ViewImageOptions): Promise<string> {
  const element = view as unknown as HTMLElement;
  const { offsetWidth, offsetHeight } = element;
  await document.fonts.ready;
  const canvas = await html2canvas(element, {
    backgroundColor: format === 'png' ? null : 'white',
    useCORS: true,
    logging: false,
    ignoreElements: (other) => isAside(other, element),
    // Without its neighbours, the copied view would get another size.
    onclone: (_, { style }) =>
      Object.assign(style, { width: `${offsetWidth}px`, height: `${offsetHeight}px`, flex: 'none' }),
  });
  return canvasIntoCache(canvas, format, quality);
}
