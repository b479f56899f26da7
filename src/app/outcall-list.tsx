import { plainPage } from '@/core/PlainPage';
export default plainPage('电话线索');
