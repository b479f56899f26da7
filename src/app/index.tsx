export { IndexScreen as default } from '@/core/start/IndexScreen';
