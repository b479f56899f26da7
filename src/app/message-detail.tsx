import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('消息详情');
