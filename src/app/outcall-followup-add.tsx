import { plainPage } from '@/core/PlainPage';
export default plainPage('添加跟进');
