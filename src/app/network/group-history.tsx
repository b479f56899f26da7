import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('小组变更记录');
