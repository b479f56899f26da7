import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('加入申请');
