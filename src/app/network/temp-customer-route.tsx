import { plainPage } from '@/core/PlainPage';
export default plainPage('临时客户路线');
