/** Takes the place of `GalleryRoute.tsx` in the build for the gallery's roads: see `metro.config.js`. */
export { DevGallery as GalleryRoute } from './DevGallery';
