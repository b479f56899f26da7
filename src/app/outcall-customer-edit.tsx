import { plainPage } from '@/core/PlainPage';
export default plainPage('编辑线索');
