import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('即将到期客户');
