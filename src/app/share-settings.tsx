import { plainPage } from '@/core/PlainPage';
export default plainPage('分享设置');
