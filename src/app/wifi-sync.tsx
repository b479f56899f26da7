import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('数据管理');
