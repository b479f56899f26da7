import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('用车记录详情');
