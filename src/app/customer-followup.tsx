import { plainPage } from '@/core/PlainPage';
export default plainPage('客户拜访');
