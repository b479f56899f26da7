import { plainPage } from '@/core/PlainPage';
export default plainPage('消息详情');
