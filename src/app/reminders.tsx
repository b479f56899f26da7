import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('预约提醒');
