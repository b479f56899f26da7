import { Redirect } from 'expo-router';

import type { DevGallery as DevGalleryType } from '@/core/gallery/DevGallery';

// Required and not imported, so that builds for users leave the gallery out.
const DevGallery: typeof DevGalleryType | null = __DEV__
  ? require('@/core/gallery/DevGallery').DevGallery
  : null;

export default DevGallery ?? (() => <Redirect href="/" />);
