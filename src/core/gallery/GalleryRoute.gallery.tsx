/** Replaces `GalleryRoute.tsx` in the build for the gallery's browser tests: see `metro.config.js`. */
export { DevGallery as GalleryRoute } from './DevGallery';
