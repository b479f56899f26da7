import { plainPage } from '@/core/PlainPage';
export default plainPage('线索统计');
