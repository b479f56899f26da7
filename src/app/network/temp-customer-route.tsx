import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('临时客户路线');
