import { plainPage } from '@/core/PlainPage';
export default plainPage('即将到期客户');
