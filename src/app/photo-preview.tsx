export { PhotoPreviewScreen as default } from '@/features/photos/camera/PhotoPreviewScreen';
