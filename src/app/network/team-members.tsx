import { plainPage } from '@/core/PlainPage';
export default plainPage('团队成员');
