import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('企业查询');
