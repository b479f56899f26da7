import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('待上传照片');
