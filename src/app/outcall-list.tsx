import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('电话线索');
