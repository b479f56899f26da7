import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('合并客户');
