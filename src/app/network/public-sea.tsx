import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('公海客户');
