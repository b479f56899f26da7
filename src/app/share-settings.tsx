import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('分享设置');
