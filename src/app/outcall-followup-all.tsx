import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('全部跟进');
