import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('照片预览');
