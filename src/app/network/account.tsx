import { plainPage } from '@/core/PlainPage';
export default plainPage('账号管理');
