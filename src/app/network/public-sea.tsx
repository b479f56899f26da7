import { plainPage } from '@/core/PlainPage';
export default plainPage('公海客户');
