import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('账号管理');
