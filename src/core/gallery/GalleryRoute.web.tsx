/** The browser app is for development, demo and tests, and always has the gallery. */
export { DevGallery as GalleryRoute } from './DevGallery';
