import { plainPage } from '@/core/PlainPage';
export default plainPage('合同预警设置');
