import { plainPage } from '@/core/PlainPage';
export default plainPage('合并客户');
