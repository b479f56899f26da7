import { plainPage } from '@/core/PlainPage';
export default plainPage('加入申请');
