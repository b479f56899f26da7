import { plainPage } from '@/core/PlainPage';
export default plainPage('用户管理');
