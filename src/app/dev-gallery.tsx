export { GalleryRoute as default } from '@/core/gallery/GalleryRoute';
