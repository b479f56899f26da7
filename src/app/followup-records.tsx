import { plainPage } from '@/core/PlainPage';
export default plainPage('跟进记录');
