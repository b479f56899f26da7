import { plainPage } from '@/core/PlainPage';
export default plainPage('全部跟进');
