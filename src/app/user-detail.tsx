import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('用户详情');
