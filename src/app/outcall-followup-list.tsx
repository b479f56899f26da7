import { plainPage } from '@/core/PlainPage';
export default plainPage('跟进列表');
