import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('客户分布');
