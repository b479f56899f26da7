export { PhotoPendingScreen as default } from '@/features/photos/pending/PhotoPendingScreen';
