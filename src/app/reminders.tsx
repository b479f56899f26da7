import { plainPage } from '@/core/PlainPage';
export default plainPage('预约提醒');
