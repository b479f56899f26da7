import { plainPage } from '@/core/PlainPage';
export default plainPage('新建客户');
