import { plainPage } from '@/core/PlainPage';
export default plainPage('我的');
