export { DevGallery as default } from '@/core/gallery/DevGallery';
