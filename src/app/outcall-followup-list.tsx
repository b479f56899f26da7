import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('跟进列表');
