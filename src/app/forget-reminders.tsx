import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('忘记提醒');
