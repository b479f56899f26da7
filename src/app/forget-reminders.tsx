import { plainPage } from '@/core/PlainPage';
export default plainPage('忘记提醒');
