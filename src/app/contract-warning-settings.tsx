import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('合同预警设置');
