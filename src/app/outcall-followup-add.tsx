import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('添加跟进');
