import { plainPage } from '@/core/PlainPage';
export default plainPage('用车记录详情');
