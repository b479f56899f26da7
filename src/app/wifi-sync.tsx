import { plainPage } from '@/core/PlainPage';
export default plainPage('数据管理');
