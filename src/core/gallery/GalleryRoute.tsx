import { Redirect } from 'expo-router';

import type { DevGallery as DevGalleryType } from './DevGallery';

// Required and not imported, so that builds for users leave the gallery out.
const DevGallery: typeof DevGalleryType | null = __DEV__ ? require('./DevGallery').DevGallery : null;

export const GalleryRoute = () => (DevGallery ? <DevGallery /> : <Redirect href="/" />);
