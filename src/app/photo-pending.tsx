import { plainPage } from '@/core/PlainPage';
export default plainPage('待上传照片');
