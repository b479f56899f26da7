import { plainPage } from '@/core/PlainPage';
export default plainPage('排行榜');
