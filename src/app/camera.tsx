export { CameraScreen as default } from '@/features/photos/camera/CameraScreen';
