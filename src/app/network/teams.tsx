import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('团队管理');
