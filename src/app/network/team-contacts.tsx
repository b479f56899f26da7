import { plainPage } from '@/core/PlainPage';
export default plainPage('团队通讯录');
