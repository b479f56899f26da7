import { plainPage } from '@/core/PlainPage';
export default plainPage('照片预览');
