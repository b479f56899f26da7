import { Redirect } from 'expo-router';

import type { DevGallery as DevGalleryType } from './DevGallery';

// `require` instead of an import, so that release builds don't include the gallery.
const DevGallery: typeof DevGalleryType | null = __DEV__ ? require('./DevGallery').DevGallery : null;

export const GalleryRoute = () => (DevGallery ? <DevGallery /> : <Redirect href="/" />);
